/*
 * Takes files into the composer's draft from a picker dialog, a drop or a paste, and reports to
 * analytics what was added. Drops and pastes share `handleIncomingFiles`, which works on `File`
 * objects, while the picker yields paths. Both ways pass their work through `take`, which keeps
 * one promise over all intakes so far, and end in `reportTaken`. Attachments reach the store one
 * at a time through the `add` callback, under the session's id or the home key. A caller that
 * needs the full draft waits for `whenTaken` first.
 */
import { errorText } from '@shared/errorText';
import { getFileName } from '@window/services/artifacts/fileKinds';
import { resolveHomeFolder } from '@window/services/homeFolders';
import { t } from '@window/services/i18n';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { coworkSlice, HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import { getClipboardAttachmentFiles } from '@window/widgets';
import { type ClipboardEvent, type RefObject, useRef, useState } from 'react';
import { getAttachmentAnalyticsParams, type SentFile } from '../analytics/promptFields';
import { reportPromptControl } from '../reports';
import { type Intake, isImagePath, takeFiles, takePaths } from './intake';
import { useFileDrop } from './useFileDrop';

interface IntakeContext {
  composer: RefObject<HTMLElement | null>;
  sessionId?: string;
  disabled: boolean;
  /** Off while steering: a running turn takes only text. */
  isSteering: boolean;
  modelSupportsImage: boolean;
}

/** Files by picker, by drag and by paste. */
export function useFileIntake({ composer, sessionId, disabled, isSteering, modelSupportsImage }: IntakeContext) {
  const draftKey = sessionId ?? HOME_DRAFT_KEY;
  const [isPicking, setIsPicking] = useState(false);
  // A ref and not state, because a new promise must be readable at once and needs no new render.
  const taken = useRef<Promise<unknown>>(Promise.resolve());
  const [hasUnseenImage, setHasUnseenImage] = useState(false);

  // Built anew for each intake, so the working folder is the one in the store at that moment.
  // Without a session id, or when the current session has no folder, it is the home folder.
  const intake = (): Intake => ({
    modelSupportsImage,
    cwd: (sessionId && store.getState().cowork.currentSession?.cwd) || resolveHomeFolder(),
    add: attachment => store.dispatch(coworkSlice.actions.addDraftAttachment({ draftKey, attachment })),
  });

  const take = (work: Promise<void>) => {
    // Each new promise includes the one before, so with A still running and B added, a waiter gets
    // both. `allSettled` doesn't reject, so a failed intake can't fail the waiters. The error
    // still reaches the caller through the returned `work`.
    taken.current = Promise.allSettled([taken.current, work]);
    return work;
  };

  const reportTaken = (source: string, files: SentFile[], more?: { selectedFileCount: number }) => {
    const hasImageWithoutVision = !modelSupportsImage && files.some(({ isImage }) => isImage);
    // Only ever set here. A later batch without images leaves the notice standing until
    // `forgetUnseenImage` is called.
    if (hasImageWithoutVision) setHasUnseenImage(true);
    reportPromptControl('attachment_add_success', {
      source,
      ...more,
      modelSupportsImage,
      hasImageWithoutVision,
      ...getAttachmentAnalyticsParams(files),
    });
  };

  const handleIncomingFiles = async (files: File[], source: 'drop' | 'paste') => {
    if (disabled) return reportPromptControl('attachment_add_blocked', { source, blockedReason: 'disabled' });
    if (files.length === 0) return;
    if (isSteering) return showToast(t('composerSteerTextOnly'));
    await take(takeFiles(files, intake()));
    reportTaken(
      source,
      files.map(({ name, type, size }) => ({
        name,
        path: name,
        isImage: type.startsWith('image/') || isImagePath(name),
        size,
      })),
    );
  };

  const isDraggedOver = useFileDrop(composer, files => {
    // A drop on a disabled composer ends here without a report, so the "disabled" report below
    // `handleIncomingFiles` comes from pastes.
    if (!disabled) void handleIncomingFiles(files, 'drop');
  });

  const handleAddFile = async () => {
    const source = 'picker';
    if (isPicking || disabled) {
      const blockedReason = isPicking ? 'adding_file' : 'disabled';
      return reportPromptControl('attachment_add_blocked', { source, blockedReason });
    }
    reportPromptControl('attach_file_click', { source });
    setIsPicking(true);
    try {
      const answer = await window.desktopBridge.dialog.selectFiles({ title: t('coworkAddFile') });
      // An unsuccessful answer counts as an empty choice, so both end in the cancelled report.
      const paths = answer.success ? answer.paths : [];
      if (paths.length === 0) return reportPromptControl('attachment_add_cancelled', { source });
      // Awaited inside the `try`, so an error while the paths are taken also shows the toast, and
      // `finally` frees the picker only after the files are in.
      await take(takePaths(paths, intake()));
      const files = paths.map(path => ({ name: getFileName(path), path, isImage: isImagePath(path) }));
      reportTaken(source, files, { selectedFileCount: files.length });
    } catch (error) {
      console.error('Failed to select files:', error);
      showErrorToast(errorText(error));
      reportPromptControl('attachment_add_failed', { source, errorCode: 'select_files_failed' });
    } finally {
      setIsPicking(false);
    }
  };

  /** Documents often add a picture to copied text. In that case only the text is pasted. */
  const handlePaste = (event: ClipboardEvent) => {
    const files = getClipboardAttachmentFiles(event.clipboardData);
    // Returning before `preventDefault` leaves the browser's own paste in place. Only a paste that
    // is taken over as files suppresses it.
    if (files.length === 0 || event.clipboardData.getData('text/plain')) return;
    event.preventDefault();
    void handleIncomingFiles(files, 'paste');
  };

  return {
    isPicking,
    isDraggedOver: isDraggedOver && !disabled,
    hasUnseenImage,
    forgetUnseenImage: () => setHasUnseenImage(false),
    handleAddFile,
    handlePaste,
    /** Resolves once the draft holds all files that have come so far. */
    whenTaken: () => taken.current,
  };
}
