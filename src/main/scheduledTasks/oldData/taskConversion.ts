import { AgentId } from '@shared/agents/constants';
import { hasText } from '@shared/cowork/text';
import { isRecord, parseJson } from '@shared/json';
import { DeliveryMode, PayloadKind, ScheduleKind, SessionTarget, WakeMode } from '@shared/scheduledTasks/enums';
import type { ScheduledTaskDelivery, ScheduledTaskInput, ScheduledTaskSchedule } from '@shared/scheduledTasks/records';

/** Turns the tasks of earlier versions into those of the runtime's scheduler. */

/** A row of the table `scheduled_tasks`. */
export interface LegacyTaskRow {
  id: string;
  name: string;
  description: string | null;
  enabled: number;
  schedule_json: string;
  prompt: string;
  notify_platforms_json: string | null;
}

interface LegacyTaskSchedule {
  type?: unknown;
  datetime?: unknown;
  intervalMs?: unknown;
  expression?: unknown;
}

const OFFSET_RE = /(?:Z|[+-]\d{2}:\d{2})\s*$/;

/** Returns null for a task that can never run again. */
export function rowToInput(row: LegacyTaskRow): ScheduledTaskInput | null {
  const { name } = row;
  const legacy = parseJson(row.schedule_json);
  if (legacy === undefined) {
    console.warn(`[MigrateScheduledTasks] Skipping task "${name}" — invalid schedule_json`);
    return null;
  }
  const schedule = isRecord(legacy) ? convertSchedule(legacy) : null;
  if (!schedule) {
    console.warn(`[MigrateScheduledTasks] Skipping task "${name}" — cannot convert schedule`, legacy);
    return null;
  }
  return {
    name,
    description: row.description ?? '',
    enabled: row.enabled === 1,
    schedule,
    sessionTarget: SessionTarget.Isolated,
    wakeMode: WakeMode.NextHeartbeat,
    payload: { kind: PayloadKind.AgentTurn, message: row.prompt },
    delivery: convertDelivery(row.notify_platforms_json ?? '[]'),
    agentId: AgentId.Main,
  };
}

export function convertSchedule(legacy: LegacyTaskSchedule): ScheduledTaskSchedule | null {
  const { type, datetime, intervalMs, expression } = legacy;
  switch (type) {
    case 'at': {
      const at = hasText(datetime) ? ensureTimezoneOffset(datetime) : '';
      return Date.parse(at) > Date.now() ? { kind: ScheduleKind.At, at } : null;
    }
    case 'interval':
      return typeof intervalMs === 'number' && intervalMs > 0
        ? { kind: ScheduleKind.Every, everyMs: intervalMs }
        : null;
    case 'cron':
      return hasText(expression) ? { kind: ScheduleKind.Cron, expr: expression } : null;
    default:
      return null;
  }
}

/** The old times are local, but the runtime reads a time without an offset as UTC. */
const ensureTimezoneOffset = (datetime: string) =>
  OFFSET_RE.test(datetime) ? datetime : datetime + formatLocalTimezoneOffset(new Date(datetime));

/** The offset that holds at this moment, which may be on the other side of a clock change. */
function formatLocalTimezoneOffset(moment: Date): string {
  const east = -moment.getTimezoneOffset();
  const [hours, minutes] = [Math.abs(east) / 60, Math.abs(east) % 60].map(part =>
    String(Math.floor(part)).padStart(2, '0'),
  );
  return `${east < 0 ? '-' : '+'}${hours}:${minutes}`;
}

/** A job has a single target, so further platforms are dropped. */
export function convertDelivery(platforms: string): ScheduledTaskDelivery {
  const list = parseJson(platforms);
  const channel: unknown = Array.isArray(list) ? list[0] : undefined;
  return hasText(channel) ? { mode: DeliveryMode.Announce, channel } : { mode: DeliveryMode.None };
}
