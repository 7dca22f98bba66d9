/*
 * Answers requests about skills that live in the runtime: finding them, copying them over and
 * refreshing the ids that belong to plugins. All three fetch a new status report from the gateway
 * first, and fetching it also updates the plugin ids in the store. Detection and copying return a
 * failed fetch as an `error` text beside an empty list, while the refresh lets it through to the
 * bridge.
 */
import type { MainBridge } from '@main/bridge';
import { errorText } from '@shared/errorText';
import { skills as members } from '@shared/skills/bridge';
import type { SkillManager } from './skillManager';
import {
  detectSkillsFromOpenClaw,
  type SkillStatusReport,
  syncSkillsFromOpenClaw,
  updatePluginSkillIdsFromReport,
} from './store/runtimeSkills';
import type { SkillNeighbours } from './types';

const TIMEOUT_MS = 10_000;

/** Handles requests for the skills that the runtime knows. */
export function registerRuntimeSkillRequests(
  { answer, handle }: MainBridge,
  skills: SkillManager,
  { connectGateway }: SkillNeighbours,
): void {
  const { store } = skills;
  const fetchReport = async (): Promise<SkillStatusReport> => {
    const client = await connectGateway();
    if (!client) throw new Error('Gateway client not connected');
    const report = await client.request<SkillStatusReport>('skills.status', {}, { timeoutMs: TIMEOUT_MS });
    // Done here so that no request can work with a report that the store's plugin ids don't match.
    updatePluginSkillIdsFromReport(store, report);
    return report;
  };

  // The second function handles a failed fetch; an error thrown by `detectSkillsFromOpenClaw`
  // itself passes it by.
  answer(members.detectFromOpenClaw, () =>
    fetchReport().then(
      report => detectSkillsFromOpenClaw(store, report),
      error => ({ skills: [], error: errorText(error, 'Detection failed') }),
    ),
  );
  answer(members.syncFromOpenClaw, async () => {
    try {
      const result = syncSkillsFromOpenClaw(store, await fetchReport());
      // Without new skills nobody needs to reload.
      if (result.synced.length) skills.notifySkillsChanged();
      return result;
    } catch (error) {
      return { synced: [], error: errorText(error, 'Sync failed') };
    }
  });
  handle(members.refreshPluginSkillIds, 'Refresh failed', async () => {
    // The report itself is not needed, just its effect on the store.
    await fetchReport();
    return { pluginSkillIds: [...store.getPluginSkillIds()] };
  });
}
