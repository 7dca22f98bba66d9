import { coworkService } from '@window/services/cowork';
import { computeMediaLabels } from '@window/services/cowork/payload';
import { t } from '@window/services/i18n';
import { CoworkCollaborationMode, type CoworkDraftAttachment, HOME_DRAFT_KEY } from '@window/state/cowork';
import { useAppSelector } from '@window/state/store';
import { classNames, PlanModeIcon } from '@window/widgets';
import { CornerDownRight } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import { AddMenu } from './controls/AddMenu';
import { ModeChip } from './controls/ModeChip';
import { SendControls } from './controls/SendControls';
import { TaskControls } from './controls/TaskControls';
import { useTaskModel } from './controls/useTaskModel';
import { togglePlanMode } from './draft/planMode';
import { AttachmentStrip } from './files/AttachmentStrip';
import { useFileIntake } from './files/useFileIntake';
import { SteerQueue } from './queue/SteerQueue';
import { useSteerInput } from './submit/useSteerInput';
import { useSubmission } from './submit/useSubmission';
import { PromptField } from './text/PromptField';
import type { ComposerProps } from './types';
import { useOutsideRequests } from './useOutsideRequests';

const NO_ATTACHMENTS: CoworkDraftAttachment[] = [];

/** Where the user writes to the agent: a new task at home, the next message under a conversation. */
export function Composer({ sessionId, disabled = false, onSubmit, onSetUpModel, ref }: ComposerProps) {
  const draftKey = sessionId ?? HOME_DRAFT_KEY;
  const field = useRef<HTMLTextAreaElement>(null);
  const isRunning = useAppSelector(({ cowork }) => sessionId !== undefined && cowork.isStreaming);
  const isRemoteManaged = useAppSelector(({ cowork }) => sessionId !== undefined && cowork.remoteManaged);
  const attachments = useAppSelector(({ cowork }) => cowork.draftAttachments[draftKey] ?? NO_ATTACHMENTS);
  const labels = useMemo(() => computeMediaLabels(attachments), [attachments]);
  const isPlanning = useAppSelector(
    ({ cowork }) => cowork.draftCollaborationModes[draftKey] === CoworkCollaborationMode.Plan,
  );

  const taskModel = useTaskModel(sessionId);
  const modelSupportsImage = taskModel.model.supportsImage === true;
  const [codingOptimized, changeCodingOptimized] = useCodingOptimization(sessionId);
  const steerInput = useSteerInput(sessionId, isRunning);
  const { isSteering } = steerInput;
  const intake = useFileIntake({ sessionId, disabled, modelSupportsImage });
  const { isSending, submit } = useSubmission({
    ...{ sessionId, isRunning, isSteering, isRemoteManaged },
    ...{ modelSupportsImage, codingOptimized, onSubmit },
  });
  useOutsideRequests({ ref, field, draftKey, onClear: intake.forgetUnseenImage });

  const canSend = !disabled && !taskModel.isSwitching;
  const send = taskModel.isUsable ? submit : onSetUpModel;
  const placeholder = t(
    isSteering
      ? 'composerPlaceholderSteer'
      : isRunning
        ? 'composerPlaceholderRunning'
        : sessionId
          ? 'composerPlaceholder'
          : 'composerPlaceholderHome',
  );

  return (
    <div {...intake.dropTarget}>
      {sessionId && (
        <SteerQueue
          sessionId={sessionId}
          disabled={disabled}
          isRemoteManaged={isRemoteManaged}
          onEdit={() => field.current?.focus()}
        />
      )}
      <div
        className={classNames(
          'relative rounded-2xl border bg-surface-raised transition-colors',
          intake.isDraggedOver ? 'border-primary' : 'focus-within:border-text-muted',
        )}
      >
        <AttachmentStrip draftKey={draftKey} attachments={attachments} labels={labels} />
        {intake.hasUnseenImage && attachments.length > 0 && (
          <p role="status" className="px-3 pt-2 text-small text-text-muted">
            {t('composerImageUnseen')}
          </p>
        )}
        <PromptField
          ref={field}
          draftKey={draftKey}
          isSteering={isSteering}
          labels={labels}
          placeholder={placeholder}
          disabled={disabled}
          canSend={canSend}
          onSend={() => send('keyboard')}
          onCloseSteerInput={steerInput.close}
          onPaste={intake.handlePaste}
          className={sessionId ? 'max-h-[40vh] min-h-10' : 'max-h-[40vh] min-h-20'}
        />
        <div className="flex items-center gap-1 p-2">
          {!isRemoteManaged && (
            <AddMenu
              canAddFiles={!disabled && !intake.isPicking}
              onAddFile={intake.handleAddFile}
              isPlanning={isPlanning}
              canPlan={!disabled && !isRunning}
              onTogglePlanMode={() => togglePlanMode(draftKey)}
            />
          )}
          {isPlanning && (
            <ModeChip
              icon={<PlanModeIcon className="size-4 shrink-0" />}
              closeLabel={t('composerPlanModeOff')}
              disabled={disabled || isRunning}
              onClose={() => togglePlanMode(draftKey)}
            >
              {t('coworkPlanMode')}
            </ModeChip>
          )}
          {isSteering && (
            <ModeChip
              icon={<CornerDownRight size={14} className="shrink-0" />}
              closeLabel={t('composerSteerClose')}
              onClose={steerInput.close}
            >
              {t('composerSteerOpen')}
            </ModeChip>
          )}
          <div className="ml-auto flex items-center gap-2">
            <SendControls
              {...{ draftKey, isRunning, isSteering, isSending }}
              disabled={!canSend}
              canFollowUp={!isRemoteManaged}
              onSend={() => send('button')}
              onStop={() => sessionId && coworkService.stopSession(sessionId)}
              onOpenSteerInput={() => {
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
        {...{ sessionId, draftKey, disabled, taskModel, onSetUpModel, codingOptimized }}
        onCodingOptimizedChange={changeCodingOptimized}
      />
    </div>
  );
}

/** A session keeps its own choice; a new task begins with that of the settings. */
function useCodingOptimization(sessionId?: string) {
  const [ofNewTask, setOfNewTask] = useState<boolean>();
  const isEnabled = useAppSelector(({ cowork }) => {
    const bySettings = cowork.config.codingOptimizationEnabled ?? true;
    return sessionId ? (cowork.currentSession?.codingOptimized ?? bySettings) : (ofNewTask ?? bySettings);
  });
  const change = (enabled: boolean) =>
    sessionId ? coworkService.updateSessionCodingOptimization(sessionId, enabled) : setOfNewTask(enabled);
  return [isEnabled, change] as const;
}
