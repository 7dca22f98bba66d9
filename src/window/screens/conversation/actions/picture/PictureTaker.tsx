/*
 * Takes one picture of a conversation and saves it as a PNG. On mount, PictureTaker covers the
 * window with a second view of the turns, which takePicture fills page by page from the end
 * backwards until the messages or the room run out. Then findTop picks where the picture starts,
 * the canvas module draws the content between a header and a footer, and savePicture offers the
 * file once the cover is gone. One abort signal runs through the taking, fired by Escape, the
 * cancel button or unmounting.
 */
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { Button, Spinner } from '@window/widgets';
import { createDirectoryResolver } from '@window/widgets/text';
import { useEffect, useMemo, useRef, useState } from 'react';
import { createPortal, flushSync } from 'react-dom';
import { ConversationTurnsView } from '../../turns/ConversationTurnsView';
import { useTurns } from '../../turns/useTurns';
import { buildExportFileName } from '../textFormats';
import { composeExportCanvas, exportColours, getMaxContentHeight } from './canvas';
import { contentOf, isDrawn } from './capture';

const PAGE = 100;

interface PictureTakerProps {
  session: CoworkSession;
  onDone(): void;
}

/**
 * Takes the picture from a second view of the conversation, which covers the window meanwhile. So the reader's own view
 * stays where it is.
 */
export function PictureTaker({ session, onDone }: PictureTakerProps) {
  const [messages, setMessages] = useState<CoworkMessage[]>([]);
  const turns = useTurns(messages);
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[session.id]);
  const skills = useAppSelector(({ skill }) => skill.skills);
  const resolveLocalFilePath = useMemo(() => createDirectoryResolver(session.cwd), [session.cwd]);
  const cover = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  // Lets the cancel button, which is drawn outside the effect, reach the controller of the running
  // picture. The effect replaces the first one.
  const cancel = useRef(new AbortController());

  // biome-ignore lint/correctness/useExhaustiveDependencies: one picture, of the conversation as it is now
  useEffect(() => {
    // Made anew in each run of the effect, since the cleanup aborts it: a second run, as in
    // React's strict mode, would otherwise start out aborted.
    const taking = new AbortController();
    cancel.current = taking;
    const before = document.activeElement;
    const onKeyDown = (event: KeyboardEvent) => {
      // Listening in the capture phase, this swallows each key press before the page behind the
      // cover gets it. Escape is the one key with an effect.
      event.preventDefault();
      event.stopPropagation();
      if (event.key === 'Escape') taking.abort();
    };
    document.addEventListener('keydown', onKeyDown, true);
    // Above everything else in the window: a toast or a question of an agent would be in the picture.
    cover.current!.showPopover?.();
    // With flushSync the turns are in the DOM when this returns, so the measuring that follows
    // sees the new page and not the one before.
    const show = (shown: CoworkMessage[]) => flushSync(() => setMessages(shown));
    takePicture(session, frame.current!, show, taking.signal)
      .catch(error => {
        // An abort arrives as a rejection too, but it was asked for, so no error is shown.
        if (taking.signal.aborted) return undefined;
        console.error('Failed to take a picture of the session:', error);
        showErrorToast(t('coworkExportImageFailed', { error: errorText(error) }));
        return undefined;
      })
      .then(picture => {
        // The dialog for the file needs the window again.
        onDone();
        // Reached after an abort or a failure as well, because the catch above turns both into
        // undefined. Only a picture leads on to saving.
        if (before instanceof HTMLElement && before.isConnected) before.focus();
        if (picture) return savePicture(picture, session.title);
      });
    return () => {
      taking.abort();
      document.removeEventListener('keydown', onKeyDown, true);
    };
  }, []);

  return createPortal(
    <div
      ref={cover}
      popover="manual"
      role="dialog"
      aria-modal="true"
      aria-label={t('coworkExportImageTaking')}
      className="fixed inset-0 z-70 flex size-full flex-col bg-background text-foreground"
    >
      <div className="flex h-12 shrink-0 items-center justify-center gap-3 border-b">
        <Spinner />
        <span role="status">{t('coworkExportImageTaking')}</span>
        <Button size="small" onClick={() => cancel.current.abort()}>
          {t('cancel')}
        </Button>
      </div>
      <div
        ref={frame}
        className="pointer-events-none mx-auto min-h-0 w-[min(808px,100vw)] flex-1 overflow-hidden [&_*]:[scrollbar-width:none]! [&_*]:[content-visibility:visible]! [&_*]:animate-none! [&_button[aria-label]]:invisible"
        style={{ background: exportColours().card }}
      >
        <div className="px-6 pb-4">
          <ConversationTurnsView
            turns={turns}
            isWhole
            skills={skills}
            artifacts={artifacts}
            resolveLocalFilePath={resolveLocalFilePath}
          />
        </div>
      </div>
    </div>,
    document.body,
  );
}

interface Picture {
  pngBase64: string;
  /** There was only room for the latest part. */
  isCut: boolean;
}

/** Shows the conversation from its end back, as far as the picture has room, and returns it. */
async function takePicture(
  session: CoworkSession,
  frame: HTMLElement,
  show: (messages: CoworkMessage[]) => void,
  signal: AbortSignal,
): Promise<Picture> {
  const most = getMaxContentHeight();
  let messages: CoworkMessage[] = [];
  // Both counts can be behind, so the larger one is the end: with a total of 250 but 60 messages
  // loaded from offset 200, it is 260.
  let offset = Math.max(session.totalMessages, session.messagesOffset + session.messages.length);
  // Ends with all messages shown or with more height than the picture has room for. If offset is
  // still above 0, the content is therefore higher than `most`.
  while (offset > 0 && frame.scrollHeight <= most) {
    // For 250 messages the pages start at 150, 50 and 0. The last one asks for 50 only, so no
    // message is read twice.
    const start = Math.max(0, offset - PAGE);
    const answer = await window.desktopBridge.cowork.getSessionMessages({
      sessionId: session.id,
      limit: offset - start,
      offset: start,
    });
    signal.throwIfAborted();
    if (!answer.success) throw new Error(answer.error || t('taskOpenFailed'));
    messages = [...answer.messages, ...messages];
    offset = start;
    show(messages);
    // The height counts only once pictures and diagrams are drawn; both the condition of the loop
    // and findTop measure it.
    await isDrawn(frame, signal);
  }
  const top = findTop(frame, most, offset > 0);
  const canvas = await composeExportCanvas(contentOf(frame, top, signal), session.title, session.createdAt);
  signal.throwIfAborted();
  // The top is 0 only if all messages were read and fit, so this covers unread pages as well as
  // turns that were left out.
  return { pngBase64: await toBase64(canvas), isCut: top > 0 };
}

/** Where the first turn begins that is there as a whole and still fits. */
function findTop(frame: HTMLElement, most: number, isCutOff: boolean): number {
  const { scrollHeight } = frame;
  if (!isCutOff && scrollHeight <= most) return 0;
  // Where the upper edge of the content lies in the window, however far it is scrolled. With the
  // frame at 48 and scrolled by 300 it is -252, so a turn seen at 148 begins at 400.
  const start = frame.getBoundingClientRect().top - frame.scrollTop;
  const tops = [...frame.querySelectorAll('[data-turn-index]')].map(turn => turn.getBoundingClientRect().top - start);
  // The tops ascend, so the first that fits gives the longest picture. With a height of 10000,
  // room for 6000 and turns at 0, 3000, 4500 and 8000, it is 4500. If older messages are unread,
  // the first turn may lack its beginning and is skipped.
  const first = tops.slice(isCutOff ? 1 : 0).find(top => scrollHeight - top <= most);
  // If no turn begins late enough, the cut goes through a turn and fills the room. Rounding up
  // keeps the height within the limit.
  return Math.ceil(first ?? scrollHeight - most);
}

async function toBase64(canvas: HTMLCanvasElement): Promise<string> {
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png'));
  if (!blob) throw new Error('Canvas context unavailable');
  const reader = new FileReader();
  const read = new Promise(resolve => reader.addEventListener('loadend', resolve));
  reader.readAsDataURL(blob);
  await read;
  const text = `${reader.result}`;
  // Base64 has no comma, so the first one ends the prefix of the data URL.
  return text.slice(text.indexOf(',') + 1);
}

async function savePicture({ pngBase64, isCut }: Picture, title: string): Promise<void> {
  const answer = await coworkService.saveSessionResultImage({
    pngBase64,
    defaultFileName: buildExportFileName(title, 'png'),
  });
  if (!answer.success) showErrorToast(t('coworkExportImageFailed', { error: answer.error ?? '' }));
  else if (!answer.canceled) showToast(t(isCut ? 'coworkExportImageCut' : 'coworkExportImageSuccess'));
}
