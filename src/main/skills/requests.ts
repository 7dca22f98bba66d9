import type { MainBridge } from '@main/bridge';
import { skills as members } from '@shared/skills/bridge';
import type { SkillManager } from './skillManager';
import type { SkillNeighbours } from './types';

const GATEWAY_TIMEOUT_MS = 10_000;

export function registerSkillHandlers({ handle }: MainBridge, skills: SkillManager, neighbours: SkillNeighbours): void {
  handle(members.list, 'Failed to load skills', () => ({ skills: skills.listSkills() }));
  handle(members.getRoot, 'Failed to resolve skills root', () => ({ path: skills.store.getSkillsRoot() }));
  handle(members.autoRoutingPrompt, 'Failed to build auto-routing prompt', () => ({
    prompt: skills.store.buildAutoRoutingPrompt(),
  }));
  handle(members.setEnabled, 'Failed to update skill', async ({ id, enabled }) => {
    const list = skills.setSkillEnabled(id, enabled);
    await tellRuntime(neighbours, id, enabled);
    return { skills: list };
  });
}

/** The configuration says the same, but a running gateway reads it a moment later. */
async function tellRuntime({ connectGateway }: SkillNeighbours, skillKey: string, enabled: boolean): Promise<void> {
  try {
    const client = await connectGateway();
    await client?.request('skills.update', { skillKey, enabled }, { timeoutMs: GATEWAY_TIMEOUT_MS });
  } catch (error) {
    console.warn('[skills] Failed to sync enabled state to OpenClaw:', error);
  }
}
