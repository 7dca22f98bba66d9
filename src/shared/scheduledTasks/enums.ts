import type { ValueOf } from '../valueOf';

export const ScheduleKind = { At: 'at', Every: 'every', Cron: 'cron' } as const;
export type ScheduleKind = ValueOf<typeof ScheduleKind>;

export const PayloadKind = { AgentTurn: 'agentTurn', SystemEvent: 'systemEvent' } as const;
export type PayloadKind = ValueOf<typeof PayloadKind>;

/** What happens with the result of a run. */
export const DeliveryMode = { None: 'none', Announce: 'announce', Webhook: 'webhook' } as const;
export type DeliveryMode = ValueOf<typeof DeliveryMode>;

/** Whether a run uses the agent's main session or its own. */
export const SessionTarget = { Main: 'main', Isolated: 'isolated' } as const;
export type SessionTarget = ValueOf<typeof SessionTarget>;

/** When the agent starts a task that is due. */
export const WakeMode = { Now: 'now', NextHeartbeat: 'next-heartbeat' } as const;
export type WakeMode = ValueOf<typeof WakeMode>;

/** The state of a run. A task shows that of its last run. */
export const TaskStatus = { Success: 'success', Error: 'error', Skipped: 'skipped', Running: 'running' } as const;
export type TaskStatus = ValueOf<typeof TaskStatus>;
