import type { ValueOf } from '../valueOf';

export const ScheduleKind = { At: 'at', Every: 'every', Cron: 'cron' } as const;
export type ScheduleKind = ValueOf<typeof ScheduleKind>;

export const PayloadKind = { AgentTurn: 'agentTurn', SystemEvent: 'systemEvent' } as const;
export type PayloadKind = ValueOf<typeof PayloadKind>;

/** What is done with the result of a run. */
export const DeliveryMode = { None: 'none', Announce: 'announce', Webhook: 'webhook' } as const;
export type DeliveryMode = ValueOf<typeof DeliveryMode>;

/** Where a run takes place: in the agent's main session, or in one of its own. */
export const SessionTarget = { Main: 'main', Isolated: 'isolated' } as const;
export type SessionTarget = ValueOf<typeof SessionTarget>;

/** When the runtime wakes the agent for a task that is due. */
export const WakeMode = { Now: 'now', NextHeartbeat: 'next-heartbeat' } as const;
export type WakeMode = ValueOf<typeof WakeMode>;

/** Of a run, and of a task's last one. */
export const TaskStatus = { Success: 'success', Error: 'error', Skipped: 'skipped', Running: 'running' } as const;
export type TaskStatus = ValueOf<typeof TaskStatus>;
