/*
 * Offers a menu with the programs that can open a result and an entry that shows it in its folder.
 * Opening the menu asks the desktop bridge for programs, by address for a local service and by
 * path for a file; choosing one sends the same address or path to that program. Failures to open
 * are shown as a toast, and both the toggling and the outcome are reported to analytics.
 */
import type { ShellAppInfo } from '@shared/app/bridge';
import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { isInBrowser } from '@window/services/capabilities';
import { t } from '@window/services/i18n';
import { revealLocalPathWithToast, showShellFailureToast } from '@window/services/localFileActions';
import { showErrorToast } from '@window/services/windowEvents';
import { IconButton, Menu, MenuItem, MenuSeparator, Spinner } from '@window/widgets';
import { AppWindow, ChevronDown, FolderOpen } from 'lucide-react';
import { useState } from 'react';
import { reportArtifactPreviewAction } from '../analytics';
import { normalizeLocalFilePath } from '../previews/frame/filePaths';

/** The programs that can open a result, and its folder. */
export function OpenDropdown({ artifact }: { artifact: Artifact }) {
  // Undefined means that no answer has come yet and shows the spinner, while an empty list means
  // that there are no programs. In a browser none are looked up, so it starts out empty.
  const [apps, setApps] = useState<ShellAppInfo[] | undefined>(isInBrowser() ? [] : undefined);
  const { filePath, localService } = artifact;
  // For a file this is the path of the file itself. A service has its project directory instead,
  // and with neither the folder entry is left out.
  const folder = filePath ?? localService?.projectDirectory;

  const onOpenChange = (isOpen: boolean) => {
    const params = { targetOpen: isOpen };
    reportArtifactPreviewAction({
      actionType: 'open_menu_toggle',
      source: 'conversation_artifact_card',
      artifact,
      params,
    });
    // The list is asked for again at each opening. An earlier list stays visible until the new one
    // arrives, so the spinner only appears before the first answer.
    if (isOpen && !isInBrowser()) listApps(artifact).then(setApps);
  };
  return (
    <Menu
      align="end"
      label={t('artifactCardMenu')}
      onOpenChange={onOpenChange}
      trigger={
        <IconButton label={t('artifactCardMenu')} size="small">
          <ChevronDown aria-hidden="true" className="size-4" />
        </IconButton>
      }
    >
      {!apps && (
        <div className="flex h-16 items-center justify-center">
          <Spinner />
        </div>
      )}
      {apps?.map(app => (
        <MenuItem
          key={app.path}
          icon={app.icon ? <img src={app.icon} alt="" className="size-4" /> : <AppWindow size={15} />}
          onSelect={() => openWithApp(artifact, app)}
        >
          {app.name}
        </MenuItem>
      ))}
      {apps?.length === 0 && !isInBrowser() && (
        <p className="px-2 py-1.5 text-small text-text-muted">{t('artifactCardNoApps')}</p>
      )}
      {folder && (
        <>
          {!isInBrowser() && <MenuSeparator />}
          <MenuItem
            icon={<FolderOpen size={15} />}
            onSelect={() => revealLocalPathWithToast(normalizeLocalFilePath(folder))}
          >
            {t('showInFolder')}
          </MenuItem>
        </>
      )}
    </Menu>
  );
}

/**
 * The result decides between address and file in both functions below. It is undefined for other
 * types, even if they have a url, and empty for a service without an address; both cases are then
 * handled by file path.
 */
const browserUrlOf = ({ type, url, content }: Artifact) =>
  type === ArtifactTypeValue.LocalService ? url || content : undefined;

async function listApps(artifact: Artifact): Promise<ShellAppInfo[]> {
  const { shell } = window.desktopBridge;
  // The parentheses make the catch apply to whichever call was chosen.
  const answer = await (browserUrlOf(artifact)
    ? shell.getBrowserApps({ projectDirectory: artifact.localService?.projectDirectory })
    : shell.getAppsForFile(normalizeLocalFilePath(artifact.filePath ?? ''))
  ).catch(() => undefined);
  // A rejected call and a refused one both become an empty list, so the menu says that there are
  // no programs instead of showing the spinner for good.
  return answer?.success ? answer.apps : [];
}

async function openWithApp(artifact: Artifact, app: ShellAppInfo): Promise<void> {
  const browserUrl = browserUrlOf(artifact);
  const { shell } = window.desktopBridge;
  // Stays at failed unless the bridge confirms success, so a refusal and a thrown error need no
  // assignment of their own.
  let result = 'failed';
  try {
    const answer = await (browserUrl
      ? shell.openUrlWithApp(browserUrl, app.path)
      : shell.openPathWithApp(normalizeLocalFilePath(artifact.filePath ?? ''), app.path));
    // The bridge reports a refusal as an answer with a reason, which the toast can use. A rejected
    // call has no such answer and gets the general message in the catch below.
    if (answer.success) result = 'success';
    else {
      const target = browserUrl ? 'url' : 'file';
      console.warn('[ArtifactPreviewCard] system app open request failed:', app.name, target, answer.error);
      showShellFailureToast(answer, 'openFileFailed');
    }
  } catch (error) {
    console.warn('[ArtifactPreviewCard] failed to open artifact with app:', error);
    showErrorToast(t('openFileFailed'));
  }
  // Comes after the try statement, so that each attempt is reported once, whatever its outcome.
  reportArtifactPreviewAction({
    actionType: 'open_external_app',
    source: 'conversation_artifact_card',
    artifact,
    params: { appName: app.name, isDefaultApp: app.isDefault, openTarget: 'external_app', result },
  });
}
