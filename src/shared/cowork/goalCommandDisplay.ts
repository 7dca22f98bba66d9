import { isRecord } from '../json';
import { isValueOf, type ValueOf } from '../valueOf';
import type { CoworkMessageMetadata } from './records';

/** The actions that set a goal's objective. */
export const GoalDisplayAction = { Start: 'start', Create: 'create', Set: 'set' } as const;
export type GoalDisplayAction = ValueOf<typeof GoalDisplayAction>;

export interface GoalSetting {
  action: GoalDisplayAction;
  objective: string;
}

/** Reads "/goal set objective". Returns null for other commands and for a command without an objective. */
export function parseGoalSettingCommandForDisplay(input: string): GoalSetting | null {
  const [, word = GoalDisplayAction.Start, rest = ''] = /^\/goal(?:\s+(\S+))?(?:\s+(.*))?$/is.exec(input.trim()) ?? [];
  const action = word.toLowerCase();
  const objective = rest.trim();
  return isValueOf(GoalDisplayAction, action) && objective ? { action, objective } : null;
}

/** Marks the user message that has set a goal. */
export function buildGoalSettingMessageMetadata(input: string): Pick<CoworkMessageMetadata, 'goalSetting'> | undefined {
  const goalSetting = parseGoalSettingCommandForDisplay(input);
  return goalSetting ? { goalSetting } : undefined;
}

export const hasGoalSettingMessageMetadata = (metadata: unknown): metadata is { goalSetting: GoalSetting } =>
  isRecord(metadata) && isRecord(metadata.goalSetting) && isValueOf(GoalDisplayAction, metadata.goalSetting.action);
