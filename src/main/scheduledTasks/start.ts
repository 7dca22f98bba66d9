import type { Main } from '@main/app/types';
import type { Im } from '@main/im/types';
import type { ScheduledTasks } from '@main/turns';
import type { CoworkSession } from '@shared/cowork/records';
import { CronJobService } from './cronJobService';
import type { SchedulerLink } from './delivery/normalization';
import { shownReason } from './reasons';
import { registerScheduledTaskHandlers, type ScheduledTaskHandlerDeps } from './requests';

interface ScheduledTaskNeighbours extends Pick<Im, 'getIMGatewayManager'> {
  turns: Pick<ScheduledTaskHandlerDeps, 'fetchSessionByKey'> & {
    link: SchedulerLink & { ensureReady(): Promise<void> };
    setScheduledTasks(tasks: ScheduledTasks): void;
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
  turns.setScheduledTasks({
    onCronEvent: ({ jobId, action }) => service.notifyRun(jobId, action === 'started'),
    onGatewayReady: () => service.notifyGatewayReady(),
    getJobDelivery: id => service.getJobDeliverySync(id),
    describeFailure: shownReason,
  });
  engine.alsoBusyWhile(() => service.hasRunningJobs());
  onStop('scheduledTasks', () => service.stopPolling());
  return { getCronJobService: () => service };
}
