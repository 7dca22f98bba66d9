/*
 * Joins the draft in the store, the hooks that act on it and the controls around the field. The
 * draft is kept under the session's id or a fixed key for home, and the parts that read or change
 * it are given the same key. Files come in through the intake, modes such as steering and a goal
 * decide what the field is for, and the submission brings these together when the user sends.
 * While steering, the parts that belong to the ordinary draft are hidden, not discarded.
 */
import { coworkService } from '@window/services/cowork';
import { computeMediaLabels } from '@window/services/cowork/payload';
import { t } from '@window/services/i18n';
import { CoworkCollaborationMode, type CoworkDraftAttachment, HOME_DRAFT_KEY } from '@window/state/cowork';
import { useAppSelector } from '@window/state/store';
import { classNames } from '@window/widgets';
import { useMemo, useRef, useState } from 'react';
import { AddMenu } from './controls/AddMenu';
import { GoalInputChip, PlanModeChip, SteerInputChip } from './controls/ModeChips';
import { SendControls } from './controls/SendControls';
import { TaskControls } from './controls/TaskControls';
import { useTaskModel } from './controls/useTaskModel';
import { togglePlanMode } from './draft/planMode';
import { AttachmentStrip } from './files/AttachmentStrip';
import { DraftAnnotations } from './files/DraftAnnotations';
import { DraftExcerpts } from './files/DraftExcerpts';
import { useFileIntake } from './files/useFileIntake';
import { GoalBar } from './goal/GoalBar';
import { GoalEditDialog } from './goal/GoalEditDialog';
import { runGoalCommand } from './goal/runGoalCommand';
import { useGoalInput } from './goal/useGoalInput';
import { ActiveKitBadge } from './kits/ActiveKitBadge';
import { SteerQueue } from './queue/SteerQueue';
import { ActiveSkillBadge } from './skills/ActiveSkillBadge';
import { useSteerInput } from './submit/useSteerInput';
import { useSubmission } from './submit/useSubmission';
import { PromptField } from './text/PromptField';
import type { ComposerProps } from './types';
import { useOutsideRequests } from './useOutsideRequests';

/**
 * One shared array, because a new one from the selector would differ at each look at the store,
 * draw the composer again for nothing and defeat the memo of the labels.
 */
const NO_ATTACHMENTS: CoworkDraftAttachment[] = [];

/** Where the user writes to the agent: a new task at home, the next message under a conversation. */
export function Composer(props: ComposerProps) {
  const { sessionId, disabled = false, onSubmit, onGoalCommand, onSetUpModel, children, ref } = props;
  const draftKey = sessionId ?? HOME_DRAFT_KEY;
  const field = useRef<HTMLTextAreaElement>(null);
  const composer = useRef<HTMLDivElement>(null);
  // `isStreaming` is one flag for the whole store and may belong to a conversation elsewhere, so
  // at home, where there is no session, it must not count.
  const isRunning = useAppSelector(({ cowork }) => sessionId !== undefined && cowork.isStreaming);
  const isRemoteManaged = useAppSelector(({ cowork }) => sessionId !== undefined && cowork.remoteManaged);
  const attachments = useAppSelector(({ cowork }) => cowork.draftAttachments[draftKey] ?? NO_ATTACHMENTS);
  const labels = useMemo(() => computeMediaLabels(attachments), [attachments]);
  const isPlanning = useAppSelector(
    ({ cowork }) => cowork.draftCollaborationModes[draftKey] === CoworkCollaborationMode.Plan,
  );

  // Missing session, missing goal and home all end as null, so the checks below need to know just
  // one empty value.
  const goal = useAppSelector(({ cowork }) => (sessionId ? cowork.currentSession?.goal : null)) ?? null;
  const [isEditingGoal, setIsEditingGoal] = useState(false);

  const taskModel = useTaskModel(sessionId);
  // A model that says nothing about pictures is treated as one that cannot see them.
  const modelSupportsImage = taskModel.model.supportsImage === true;
  const [codingOptimized, changeCodingOptimized] = useCodingOptimization(sessionId);
  // The order of these hooks follows their data: the intake has to know whether the user is
  // steering, and the submission needs the goal input and the intake's `whenTaken` to wait for
  // files still being read.
  const steerInput = useSteerInput(sessionId, isRunning);
  const { isSteering } = steerInput;
  const intake = useFileIntake({ composer, sessionId, disabled, isSteering, modelSupportsImage });
  const goalInput = useGoalInput(draftKey);
  const { isSending, submit } = useSubmission({
    sessionId,
    isRunning,
    isSteering,
    goalInput,
    isRemoteManaged,
    modelSupportsImage,
    codingOptimized,
    onSubmit,
    onGoalCommand,
    whenFilesAreTaken: intake.whenTaken,
  });
  // Clearing the draft from outside also has to drop the hint about a picture the model cannot
  // see, which the intake holds and the store does not.
  useOutsideRequests({ ref, field, draftKey, onClear: intake.forgetUnseenImage });

  // Nothing is sent while the model is being switched, as the message could otherwise meet the old
  // one.
  const canSend = !disabled && !taskModel.isSwitching;
  // Without a usable model, both Enter and the button lead to the setup, and the draft is not
  // touched. `canSend` does not cover this case, so the button stays active for it.
  const send = taskModel.isUsable ? submit : onSetUpModel;

  return (
    <div ref={composer}>
      {sessionId && (
        <SteerQueue
          sessionId={sessionId}
          disabled={disabled}
          isRemoteManaged={isRemoteManaged}
          onEdit={() => {
            // The field shows the steering text as long as that input is open, so it has to close
            // before the message taken back can be seen. The focus then goes to the field, since
            // the click has left it on the queue.
            if (isSteering) steerInput.close();
            goalInput.finish();
            field.current?.focus();
          }}
        />
      )}
      {sessionId && goal && (
        <GoalBar
          goal={goal}
          disabled={disabled || isRemoteManaged}
          onCommand={command => runGoalCommand(sessionId, command)}
          onEdit={() => setIsEditingGoal(true)}
        />
      )}
      <div
        className={classNames(
          'relative rounded-2xl border bg-surface-raised transition-colors',
          intake.isDraggedOver ? 'border-primary' : 'focus-within:border-text-muted',
        )}
      >
        {!isSteering && (
          <AttachmentStrip
            draftKey={draftKey}
            attachments={attachments}
            labels={labels}
            hasUnseenImage={intake.hasUnseenImage}
          />
        )}
        {!isSteering && <DraftExcerpts draftKey={draftKey} />}
        {!isSteering && <DraftAnnotations draftKey={draftKey} />}
        <PromptField
          ref={field}
          draftKey={draftKey}
          isSteering={isSteering}
          labels={labels}
          placeholder={t(choosePlaceholder({ sessionId, isRunning, isSteering, isGoal: goalInput.isActive }))}
          disabled={disabled}
          canSend={canSend}
          onSend={() => send('keyboard')}
          onEscape={isSteering ? steerInput.close : goalInput.isActive ? goalInput.close : undefined}
          onPaste={intake.handlePaste}
          // Limited so that a queue and pictures never hide the whole conversation in a small window.
          className={classNames('max-h-[calc(50vh-7.5rem)]', sessionId ? 'min-h-7' : 'min-h-17')}
        />
        <div className="flex items-end gap-1 p-2">
          {!isRemoteManaged && !isSteering && (
            <AddMenu
              draftKey={draftKey}
              field={field}
              canAddFiles={!disabled && !intake.isPicking}
              onAddFile={intake.handleAddFile}
              objective={goal?.objective}
              canSetGoal={!disabled}
              onSetGoal={() => (goal ? setIsEditingGoal(true) : goalInput.open())}
              isPlanning={isPlanning}
              canPlan={!disabled && !isRunning}
              onTogglePlanMode={() => {
                // A goal and a plan are not begun together: the goal input closes before the mode
                // changes.
                goalInput.close();
                togglePlanMode(draftKey);
              }}
            />
          )}
          <div className="flex min-h-8 min-w-0 flex-1 flex-wrap items-center gap-1">
            {isSteering && <SteerInputChip onClose={steerInput.close} />}
            {goalInput.isActive && !isSteering && <GoalInputChip onClose={goalInput.close} />}
            {isPlanning && !isSteering && (
              <PlanModeChip disabled={disabled || isRunning} onClose={() => togglePlanMode(draftKey)} />
            )}
            {!isSteering && <ActiveKitBadge draftKey={draftKey} />}
            {!isSteering && <ActiveSkillBadge draftKey={draftKey} />}
          </div>
          <div className="flex items-center gap-2">
            {children}
            <SendControls
              draftKey={draftKey}
              isRunning={isRunning}
              isSteering={isSteering}
              isGoal={goalInput.isActive}
              isSending={isSending}
              disabled={!canSend}
              canFollowUp={!isRemoteManaged}
              onSend={() => send('button')}
              onStop={() => sessionId && coworkService.stopSession(sessionId)}
              onOpenSteerInput={() => {
                // The click has put the focus on the button; it goes back so that the user can
                // write at once.
                steerInput.open();
                field.current?.focus();
              }}
            />
          </div>
        </div>
        {intake.isDraggedOver && (
          <div className="pointer-events-none absolute inset-0 flex items-center justify-center rounded-2xl bg-surface-raised/90 text-primary">
            {t('composerDropFiles')}
          </div>
        )}
      </div>
      <TaskControls
        field={field}
        sessionId={sessionId}
        draftKey={draftKey}
        disabled={disabled}
        taskModel={taskModel}
        onSetUpModel={onSetUpModel}
        codingOptimized={codingOptimized}
        onCodingOptimizedChange={changeCodingOptimized}
      />
      {isEditingGoal && sessionId && goal && (
        <GoalEditDialog
          objective={goal.objective}
          onSave={objective => runGoalCommand(sessionId, `/goal set ${objective}`)}
          onClose={() => setIsEditingGoal(false)}
        />
      )}
    </div>
  );
}

/**
 * The first match wins, so the order matters. A goal comes before home, because one can be entered
 * there too, and the last two cases are reached only with a session.
 */
function choosePlaceholder(now: { sessionId?: string; isRunning: boolean; isSteering: boolean; isGoal: boolean }) {
  if (now.isGoal) return 'composerPlaceholderGoal';
  if (!now.sessionId) return 'composerPlaceholderHome';
  if (now.isSteering) return 'composerPlaceholderSteer';
  return now.isRunning ? 'composerPlaceholderRunning' : 'composerPlaceholder';
}

/** A session keeps its own choice; a new task begins with that of the settings. */
function useCodingOptimization(sessionId?: string) {
  // Undefined means that the user has not chosen yet, which is different from a choice of false.
  const [ofNewTask, setOfNewTask] = useState<boolean>();
  // The `??` steps keep an explicit false: a session with false stays off although the settings
  // say true. With nothing set anywhere, the result is true.
  const isEnabled = useAppSelector(({ cowork }) => {
    const bySettings = cowork.config.codingOptimizationEnabled ?? true;
    return sessionId ? (cowork.currentSession?.codingOptimized ?? bySettings) : (ofNewTask ?? bySettings);
  });
  // With a session the change goes to the service; at home it lives only in this component and is
  // gone when the composer unmounts.
  const change = (enabled: boolean) =>
    sessionId ? coworkService.updateSessionCodingOptimization(sessionId, enabled) : setOfNewTask(enabled);
  return [isEnabled, change] as const;
}
