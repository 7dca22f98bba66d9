import type { Main } from '@main/app/types';
import type { Im } from '@main/im/types';
import type { CoworkSession } from '@shared/cowork/records';
import type { CronEvent } from '@shared/runtime';
import { CronJobService } from './cronJobService';
import type { SchedulerLink } from './delivery/normalization';
import { registerScheduledTaskHandlers, type ScheduledTaskHandlerDeps } from './requests';

interface ScheduledTaskNeighbours extends Pick<Im, 'getIMGatewayManager'> {
  turns: Pick<ScheduledTaskHandlerDeps, 'fetchSessionByKey'> & {
    link: SchedulerLink & { ensureReady(): Promise<void> };
    /** Called for every run of the scheduler, and after each connection to it. */
    followJobs(follower: { onCronEvent(event: CronEvent): void; onGatewayReady(): void }): void;
  };
  engine: { alsoBusyWhile(isBusy: () => boolean): void };
  getCoworkStore(): { getSession(id: string, messages: number): CoworkSession | null };
}

export function startScheduledTasks(
  { bridge, onStop }: Main,
  { turns, engine, getIMGatewayManager, getCoworkStore }: ScheduledTaskNeighbours,
) {
  const { link, fetchSessionByKey } = turns;
  const service = new CronJobService({
    bridge,
    getGatewayClient: () => link.getGatewayClient(),
    ensureGatewayReady: () => link.ensureReady(),
  });
  registerScheduledTaskHandlers({
    bridge,
    getCronJobService: () => service,
    getOpenClawRuntimeAdapter: () => link,
    getIMGatewayManager,
    getCoworkSessionTitle: id => getCoworkStore().getSession(id, 0)?.title,
    fetchSessionByKey,
  });
  turns.followJobs({
    onCronEvent: ({ jobId, action }) => service.notifyRun(jobId, action === 'started'),
    onGatewayReady: () => service.notifyGatewayReady(),
  });
  engine.alsoBusyWhile(() => service.hasRunningJobs());
  onStop('scheduledTasks', () => service.stopPolling());
  return { getCronJobService: () => service };
}
