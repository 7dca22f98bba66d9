/*
 * Draws the buttons that act on the composer's text: open the steering input, stop the running
 * turn, and send. Which of them appear follows from the flags of the parent and from the drafts
 * that the store holds under draftKey. The round send button serves every purpose: only its label
 * changes here, and what sending means is left to onSend.
 */
import { hasText } from '@shared/cowork/text';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { Button, classNames, ignoringDoubleClick, Spinner } from '@window/widgets';
import { ArrowUp, CornerDownRight, Square } from 'lucide-react';
import { hasContent, readDraft } from '../draft/draft';

interface SendControlsProps {
  draftKey: string;
  isRunning: boolean;
  isSteering: boolean;
  /** The text becomes the goal. */
  isGoal: boolean;
  /**
   * Shows a spinner and blocks sending, but leaves the stop button usable.
   */
  isSending: boolean;
  disabled: boolean;
  /**
   * Matters only during a turn: without it, neither the send button nor the button for steering is
   * shown until the turn ends.
   */
  canFollowUp: boolean;
  onSend(): void;
  onStop(): void;
  onOpenSteerInput(): void;
}

const ROUND =
  'inline-flex size-8 shrink-0 items-center justify-center rounded-full transition-opacity disabled:pointer-events-none disabled:opacity-40';

/** Always offers to stop a running turn. If there is text, it can also be queued or added to the turn. */
export function SendControls(props: SendControlsProps) {
  const { draftKey, isRunning, isSteering, isGoal, isSending, disabled, canFollowUp } = props;
  // Steering counts only its own text, whereas otherwise an attachment, snippet or annotation is
  // enough without any text. The selector returns a boolean, so the new object that readDraft
  // builds on each call causes no extra rendering.
  const hasDraft = useAppSelector(({ cowork }) =>
    isSteering ? hasText(cowork.steerDrafts[draftKey]) : hasContent(readDraft(draftKey, cowork)),
  );
  // Steering text has a draft of its own, which stays while a queued message is being edited.
  const hasTextForRun = useAppSelector(
    ({ cowork }) => hasText(cowork.draftPrompts[draftKey]) || hasText(cowork.steerDrafts[draftKey]),
  );
  // The first match wins: a goal entered during a turn is labelled "composerSetGoal" and not
  // "composerQueue".
  const sendLabel = t(
    isSteering ? 'composerSteerOpen' : isGoal ? 'composerSetGoal' : isRunning ? 'composerQueue' : 'composerSend',
  );
  return (
    <>
      {isRunning && canFollowUp && !isSteering && !isGoal && !isSending && hasTextForRun && (
        <Button
          look="quiet"
          size="small"
          icon={<CornerDownRight size={14} />}
          disabled={disabled}
          onClick={props.onOpenSteerInput}
        >
          {t('composerSteerOpen')}
        </Button>
      )}
      {isRunning && (
        <button
          type="button"
          aria-label={t('composerStop')}
          title={t('composerStop')}
          onClick={ignoringDoubleClick(props.onStop)}
          className={classNames(ROUND, 'border text-foreground hover:bg-surface-hover')}
        >
          <Square size={11} fill="currentColor" />
        </button>
      )}
      {(!isRunning || (hasDraft && canFollowUp)) && (
        <button
          type="button"
          aria-label={sendLabel}
          title={sendLabel}
          disabled={disabled || isSending || !hasDraft}
          onClick={props.onSend}
          className={classNames(ROUND, 'bg-primary text-primary-foreground hover:opacity-90')}
        >
          {isSending ? <Spinner /> : <ArrowUp size={18} />}
        </button>
      )}
    </>
  );
}
