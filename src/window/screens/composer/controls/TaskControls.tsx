/*
 * Lays out the row of choices that belong to a task, most of which hand the focus back to the
 * composer's field. A sessionId switches the row from a new task to an existing one: the folder
 * control is another one and the agent is fixed. The model and the coding optimization are owned
 * by the parent and only passed through, while the thinking level is stored from here, in the
 * draft and, for a session, through patchThinkingLevel.
 */
import type { OpenClawSessionPatch } from '@shared/cowork/records';
import type { ModelThinkingLevel } from '@shared/providers';
import { coworkService } from '@window/services/cowork';
import { coworkSlice } from '@window/state/cowork';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { CodingOptimizationControl, ThinkingModeControl } from '@window/widgets';
import type { RefObject } from 'react';
import { ModelSelector } from '../../models';
import { recallThinkingLevel, rememberThinkingLevel } from '../draft/thinkingLevels';
import { AgentControl } from './AgentControl';
import { HomeFolderControl, TaskFolderControl } from './FolderControl';
import type { TaskModel } from './useTaskModel';

interface TaskControlsProps {
  /** Receives the focus after a choice. */
  field: RefObject<HTMLElement | null>;
  sessionId?: string;
  draftKey: string;
  disabled: boolean;
  /**
   * While its isUsable is false, the thinking control is left out, but the model selector stays so
   * that a model can be set up.
   */
  taskModel: TaskModel;
  onSetUpModel(): void;
  codingOptimized: boolean;
  onCodingOptimizedChange(enabled: boolean): unknown;
}

/** Folder, agent, model and mode of the task. */
export function TaskControls(props: TaskControlsProps) {
  const { field, sessionId, draftKey, disabled, taskModel, onSetUpModel, codingOptimized, onCodingOptimizedChange } =
    props;
  const dispatch = useAppDispatch();
  // Takes precedence over the level remembered for the session. If a new task has no draft level,
  // the control gets undefined.
  const draftLevel = useAppSelector(({ cowork }) => cowork.draftThinkingLevels[draftKey]);

  return (
    <div className="@container flex min-w-0 items-center gap-1 px-1 pt-1">
      {sessionId ? <TaskFolderControl /> : <HomeFolderControl field={field} disabled={disabled} />}
      <AgentControl field={field} isFixed={sessionId !== undefined} disabled={disabled} />
      <ModelSelector
        value={taskModel.model}
        disabled={disabled}
        onChange={taskModel.choose}
        onSetUpModel={onSetUpModel}
        returnFocusTo={field}
      />
      <div className="ml-auto flex shrink-0 items-center gap-1">
        {taskModel.isUsable && (
          <ThinkingModeControl
            sessionId={sessionId}
            model={taskModel.model}
            disabled={disabled}
            initialLevel={draftLevel ?? (sessionId ? recallThinkingLevel(sessionId) : undefined)}
            onLevelChange={level => dispatch(coworkSlice.actions.setDraftThinkingLevel({ draftKey, level }))}
            patchSession={patchThinkingLevel}
            returnFocusTo={field}
          />
        )}
        <CodingOptimizationControl enabled={codingOptimized} disabled={disabled} onChange={onCodingOptimizedChange} />
      </div>
    </div>
  );
}

/**
 * Patches the session first and remembers the level only if a session came back, so a change that
 * failed is not recalled later. A rejected call is passed on to the caller, again with nothing
 * remembered.
 */
async function patchThinkingLevel(sessionId: string, patch: OpenClawSessionPatch) {
  const session = await coworkService.patchSession(sessionId, patch);
  if (session && patch.thinkingLevel) rememberThinkingLevel(sessionId, patch.thinkingLevel as ModelThinkingLevel);
  return session;
}
