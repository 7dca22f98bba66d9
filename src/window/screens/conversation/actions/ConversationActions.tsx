/*
 * Puts the buttons for the open task into the top bar: the side chat, a menu for sharing, and the
 * panel of artifacts. They act on the session that the store holds as current, and nothing is
 * drawn without one. The side chat button reads and flips its state in the store, whereas the menu
 * keeps its own and can also be opened by a window event. From the menu, texts go to
 * handleExportText, the picture to PictureTaker and the diagnostics to the service.
 */
import type { CoworkSession } from '@shared/cowork/records';
import { isInBrowser } from '@window/services/capabilities';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { CoworkUiEvent, onWindowEvent, showErrorToast, showToast } from '@window/services/windowEvents';
import { coworkSlice } from '@window/state/cowork';
import { store, useAppSelector } from '@window/state/store';
import { IconButton, Menu, MenuItem } from '@window/widgets';
import { Braces, FileArchive, FileText, Image, MessageCircleQuestionMark, Share } from 'lucide-react';
import { lazy, Suspense, useEffect, useState } from 'react';
import { PanelButton } from '../../artifacts';
import { SIDE_CHAT_BUTTON } from '../sideChat/usePanelGeometry';
import { handleExportText } from './exportText';

/** It draws a whole conversation, so it is loaded with that. */
const PictureTaker = lazy(async () => ({ default: (await import('./picture/PictureTaker')).PictureTaker }));

const { openBtwThread, closeBtwThread } = coworkSlice.actions;

/** What can be done with the open task, at the right of the top bar. */
export function ConversationActions() {
  const session = useAppSelector(({ cowork }) => cowork.currentSession);
  if (!session) return null;
  return (
    <div className="ml-auto flex shrink-0 gap-1 [-webkit-app-region:no-drag]">
      <SideChatButton sessionId={session.id} />
      <ShareMenu key={session.id} session={session} />
      <PanelButton sessionId={session.id} />
    </div>
  );
}

function SideChatButton({ sessionId }: { sessionId: string }) {
  // A session without a thread counts as closed. The comparison gives a real boolean, so
  // aria-pressed is false and not undefined, which would drop the attribute and with it the role
  // of a toggle.
  const isOpen = useAppSelector(({ cowork }) => cowork.btwThreadsBySessionId[sessionId]?.isOpen === true);
  return (
    <IconButton
      {...{ [SIDE_CHAT_BUTTON]: '' }}
      label={t('coworkSideChat')}
      aria-pressed={isOpen}
      onClick={() => store.dispatch(isOpen ? closeBtwThread(sessionId) : openBtwThread({ sessionId }))}
      className="aria-pressed:bg-surface-hover aria-pressed:text-foreground"
    >
      <MessageCircleQuestionMark size={16} />
    </IconButton>
  );
}

/**
 * The caller gives it the session's id as its key, so another session starts with a closed menu. A
 * picture still being taken is unmounted by that change, which aborts it.
 */
function ShareMenu({ session }: { session: CoworkSession }) {
  const [isOpen, setIsOpen] = useState(false);
  // Mounting PictureTaker is what starts a picture, and its onDone unmounts it by setting this
  // back to false. Its code is first loaded at that point, and nothing is shown in its place
  // meanwhile.
  const [isTakingPicture, setIsTakingPicture] = useState(false);
  const isStreaming = useAppSelector(({ cowork }) => cowork.isStreaming);
  useEffect(
    () =>
      onWindowEvent(CoworkUiEvent.OpenShareOptions, ({ sessionId }) => {
        // The event reaches the whole window, so requests for other sessions are passed over. What
        // onWindowEvent returns is the cleanup of the effect, which runs before listening for
        // another id.
        if (sessionId === session.id) setIsOpen(true);
      }),
    [session.id],
  );
  return (
    <>
      <Menu
        isOpen={isOpen}
        onOpenChange={setIsOpen}
        align="end"
        label={t('coworkShare')}
        trigger={
          <IconButton label={t('coworkShare')} className="aria-expanded:bg-surface-hover">
            <Share size={16} />
          </IconButton>
        }
      >
        <MenuItem icon={<FileText size={14} />} onSelect={() => handleExportText(session, 'md')}>
          {t('coworkShareMarkdown')}
        </MenuItem>
        <MenuItem icon={<Braces size={14} />} onSelect={() => handleExportText(session, 'json')}>
          {t('coworkShareJson')}
        </MenuItem>
        {!isInBrowser() && (
          <>
            <MenuItem icon={<Image size={14} />} disabled={isStreaming} onSelect={() => setIsTakingPicture(true)}>
              {t('coworkShareImage')}
            </MenuItem>
            <MenuItem icon={<FileArchive size={14} />} onSelect={() => saveDiagnostics(session.id)}>
              {t('coworkShareDiagnostics')}
            </MenuItem>
          </>
        )}
      </Menu>
      <Suspense>
        {isTakingPicture && <PictureTaker session={session} onDone={() => setIsTakingPicture(false)} />}
      </Suspense>
    </>
  );
}

async function saveDiagnostics(sessionId: string): Promise<void> {
  const answer = await coworkService.exportSessionDiagnostics({ sessionId });
  // There are three outcomes: a failure shows its error, a saved file is confirmed, and a
  // cancelled dialog, which comes as a success with canceled set, passes in silence.
  if (!answer.success) showErrorToast(t('coworkExportTextFailed', { error: answer.error ?? '' }));
  else if (!answer.canceled) showToast(t('coworkExportDiagnosticsSuccess'));
}
