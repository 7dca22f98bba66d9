/*
 * Brings stored announce tasks into the form that normalization gives to new ones. Each task is
 * copied, normalized locally and, if its letters may be lost, compared with the gateway's
 * sessions. What then differs from the stored task becomes a patch, and only a task with a patch
 * is written and counted, so a repeated run leaves corrected tasks alone.
 */
import { isSameJson } from '@shared/json';
import type { ScheduledTask, ScheduledTaskInput } from '@shared/scheduledTasks/records';
import {
  type AnnounceDeps,
  type AnnounceInput,
  applyLocalAnnounceDeliveryNormalization,
  CASE_SENSITIVE_GROUP_TARGET_PLATFORMS,
  restoreAnnounceDeliveryHintsFromGateway,
} from './normalization';

interface TaskStore {
  listJobs(): Promise<ScheduledTask[]>;
  updateJob(id: string, patch: Partial<ScheduledTaskInput>): Promise<unknown>;
}

export interface RepairDeps extends AnnounceDeps {
  getCronJobService(): TaskStore;
}

/** Corrects the targets of tasks from earlier versions, one after another. */
export async function migrateScheduledTaskAnnounceJobs(
  deps: RepairDeps,
): Promise<{ checked: number; updated: number }> {
  const tasks = await deps.getCronJobService().listJobs();
  const result = { checked: tasks.length, updated: 0 };
  for (const task of tasks) if (await migrateScheduledTaskAnnounceJob(task, deps)) result.updated++;
  if (result.updated > 0) console.log('[ScheduledTask] migrated existing IM announce jobs:', JSON.stringify(result));
  return result;
}

export async function migrateScheduledTaskAnnounceJob(task: ScheduledTask, deps: RepairDeps): Promise<boolean> {
  const patch = await buildAnnounceNormalizationPatch(task, deps);
  if (!patch) return false;
  await deps.getCronJobService().updateJob(task.id, patch);
  const { channel, to } = task.delivery;
  const change = { taskId: task.id, channel, to, fields: Object.keys(patch) };
  console.log('[ScheduledTask] migrated IM announce job:', JSON.stringify(change));
  return true;
}

/** Returns the fields to change, or undefined if the task is in order. */
export async function buildAnnounceNormalizationPatch(
  task: ScheduledTask,
  deps: AnnounceDeps,
): Promise<AnnounceInput | undefined> {
  // Normalization writes into its input, so it gets copies. Otherwise the stored task would change
  // too and the comparison below would find no difference.
  const input: AnnounceInput = {
    sessionTarget: task.sessionTarget,
    payload: { ...task.payload },
    delivery: { ...task.delivery },
    agentId: task.agentId ?? undefined,
  };
  const context = applyLocalAnnounceDeliveryNormalization(input, deps);
  if (!context) return undefined;
  const delivery = input.delivery!;
  // A context is returned only for a delivery with a target, which is why the delivery and its
  // target can be asserted here.
  const stored = task.delivery.to!;
  // Mappings are in lower case, but a stored target may already have its exact letters.
  if (delivery.to !== stored && delivery.to?.toLowerCase() === stored.toLowerCase()) delivery.to = stored;
  const to = delivery.to?.trim();
  // Upper case letters show that the exact id is already known, so 'CiD' costs no request, while
  // 'cid' is looked up. The bot is left as stored, because a repair must not choose one for the
  // user.
  if (to && to === to.toLowerCase() && CASE_SENSITIVE_GROUP_TARGET_PLATFORMS.has(context.platform)) {
    await restoreAnnounceDeliveryHintsFromGateway(input, context, deps, { casingOnly: true });
  }

  const patch: AnnounceInput = {};
  if (input.sessionTarget !== task.sessionTarget) patch.sessionTarget = input.sessionTarget;
  if (!isSameJson(input.payload, task.payload)) patch.payload = input.payload;
  if (!isSameJson(delivery, task.delivery)) patch.delivery = delivery;
  // A task without an agent has null here but undefined in the input. Testing for a value first
  // keeps that from looking like a change.
  if (input.agentId && input.agentId !== task.agentId) patch.agentId = input.agentId;
  // An empty patch becomes undefined, which tells the caller to skip the write.
  return Object.keys(patch).length > 0 ? patch : undefined;
}
