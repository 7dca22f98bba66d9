/*
 * Connects the requests of the user interface to the skill manager and keeps the runtime in step.
 * The manager does the actual work first; then a running gateway is told about switched skills, or
 * the directory a deleted skill came from is removed. These later steps log their failures and
 * don't throw, so they can't turn a finished change into a failed request.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { MainBridge } from '@main/bridge';
import { readJsonFile } from '@main/ground/files';
import { skills as members } from '@shared/skills/bridge';
import { SKILL_FILE_NAME } from '@shared/skills/folders';
import { SkillInstallAction } from '@shared/skills/records';
import { isValueOf } from '@shared/valueOf';
import { isInside } from './install/paths';
import type { SkillManager } from './skillManager';
import type { SkillNeighbours } from './types';

/**
 * Applies to each skill separately, not to a whole list of them.
 */
const GATEWAY_TIMEOUT_MS = 10_000;

export function registerSkillHandlers(
  { handle, answer }: MainBridge,
  skills: SkillManager,
  neighbours: SkillNeighbours,
) {
  handle(members.list, 'Failed to load skills', () => ({ skills: skills.listSkills() }));
  handle(members.getRoot, 'Failed to resolve skills root', () => ({ path: skills.store.getSkillsRoot() }));
  handle(members.autoRoutingPrompt, 'Failed to build auto-routing prompt', () => ({
    prompt: skills.store.buildAutoRoutingPrompt(),
  }));
  handle(members.setEnabled, 'Failed to update skill', async ({ id, enabled }) => {
    const list = skills.setSkillEnabled(id, enabled);
    // Awaited, so the answer may be delayed until the gateway has replied or the time is up.
    await tellRuntime(neighbours, [id], enabled);
    return { skills: list };
  });

  answer(members.download, source => skills.downloadSkill(source));
  answer(members.upgrade, (id, downloadUrl) => skills.upgradeSkill(id, downloadUrl));
  handle(members.confirmInstall, 'Failed to confirm install', async (pendingId, action) => {
    // The action comes from outside and its type is not checked at run time, so an unknown value
    // must stop here.
    if (!isValueOf(SkillInstallAction, action)) throw new Error('Invalid action');
    const ids = await skills.confirmPendingInstall(pendingId, action);
    // Also reached for a cancellation whose id is unknown.
    if (!ids) throw new Error('No pending install found');
    if (action === SkillInstallAction.Cancel) return {};
    // Other actions send nothing to the gateway from here.
    if (action === SkillInstallAction.InstallDisabled) await tellRuntime(neighbours, ids, false);
    return { skills: skills.listSkills() };
  });
  handle(members.delete, 'Failed to delete skill', async id => {
    // Must be read before the deletion, because the directory is noted in the skill's own folder.
    const origin = findRuntimeSource(skills.store.getSkillsRoot(), id);
    const list = await skills.deleteSkill(id);
    // Comes after the deletion, so the origin stays if that fails.
    if (origin) removeRuntimeSource(origin, neighbours.engine.getOpenClawEngineManager().getStateDir());
    return { skills: list };
  });
}

/** The configuration says the same, but a running gateway reads it a moment later. */
async function tellRuntime({ connectGateway }: SkillNeighbours, ids: string[], enabled: boolean): Promise<void> {
  try {
    const client = await connectGateway();
    // The ids are sent one after another, and the first failure skips the rest. Without a client
    // nothing is sent.
    for (const skillKey of ids) {
      await client?.request('skills.update', { skillKey, enabled }, { timeoutMs: GATEWAY_TIMEOUT_MS });
    }
  } catch (error) {
    console.warn('[skills] Failed to sync enabled state to OpenClaw:', error);
  }
}

/** Returns the directory of the runtime that the skill was copied from. */
function findRuntimeSource(root: string, id: string): string | undefined {
  // An id that contains a folder, such as `a/b`, differs from its base name `b` and is not looked
  // up.
  const source = path.basename(id) === id && readJsonFile(path.join(root, id, '_meta.json'))?.openclawSourceDir;
  return typeof source === 'string' && source ? path.resolve(source) : undefined;
}

/** Otherwise the skill would be found there and copied again. */
function removeRuntimeSource(directory: string, stateDir: string): void {
  try {
    // Links are resolved on both sides before comparing, so a link in the state directory that
    // leads elsewhere does not count as inside. A directory that no longer exists throws here and
    // is merely logged.
    const real = fs.realpathSync(directory);
    if (!isInside(fs.realpathSync(stateDir), real) || !fs.existsSync(path.join(real, SKILL_FILE_NAME))) return;
    // Deletes the path as it was noted, not the resolved one. If it is a link, the link goes and
    // its destination stays.
    fs.rmSync(directory, { recursive: true, force: true });
    console.log('[skills] Also removed OpenClaw workspace skill:', directory);
  } catch (error) {
    console.warn('[skills] Failed to remove skill from OpenClaw workspace:', error);
  }
}
