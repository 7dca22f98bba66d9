/*
 * Creates the job service, connects the request handlers to it and returns the parts that others
 * call. Events of the runtime come in through jobs: run events go to the service, and each
 * connection also starts the move of old tasks. The history of old runs is moved separately by
 * migrateRuns. Failures of both moves are logged and do not reach the caller.
 */
import type { Main } from '@main/app/types';
import type { Engine } from '@main/engine';
import type { Im } from '@main/im/types';
import type { CoworkSession } from '@shared/cowork/records';
import { CronJobService } from './cronJobService';
import type { SchedulerLink } from './delivery/normalization';
import { migrateScheduledTaskRunsToOpenclaw } from './oldData/runMigration';
import { migrateScheduledTasksToOpenclaw } from './oldData/taskMigration';
import { shownReason } from './reasons';
import { registerScheduledTaskHandlers, type ScheduledTaskHandlerDeps } from './requests';
import type { ScheduledJobs } from './types';

interface ScheduledTaskNeighbours extends Pick<Im, 'getIMGatewayManager'> {
  turns: Pick<ScheduledTaskHandlerDeps, 'fetchSessionByKey'> & {
    link: SchedulerLink & { ensureReady(): Promise<void> };
  };
  engine: Pick<Engine, 'alsoBusyWhile' | 'getOpenClawEngineManager'>;
  getCoworkStore(): { getSession(id: string, messages: number): CoworkSession | null };
}

export function startScheduledTasks(
  { bridge, store, onStop }: Main,
  { turns, engine, getIMGatewayManager, getCoworkStore }: ScheduledTaskNeighbours,
) {
  const { link, fetchSessionByKey } = turns;
  const service = new CronJobService({
    bridge,
    // Asks the link at each call, so the service does not hold on to a client that the link has
    // since replaced.
    getGatewayClient: () => link.getGatewayClient(),
    ensureGatewayReady: () => link.ensureReady(),
  });
  // Each connection appends to this chain. Two connections in quick succession would otherwise run
  // two moves at once over the same notes. The catch keeps the chain resolved, so a failed move
  // does not block the next.
  let migration = Promise.resolve();
  registerScheduledTaskHandlers({
    bridge,
    getCronJobService: () => service,
    getOpenClawRuntimeAdapter: () => link,
    getIMGatewayManager,
    // Asks for 0 messages, because only the title is used.
    getCoworkSessionTitle: id => getCoworkStore().getSession(id, 0)?.title,
    fetchSessionByKey,
  });
  const jobs: ScheduledJobs = {
    // An action other than 'started' is reported as false, which stands for the end of the run.
    onCronEvent: ({ jobId, action }) => service.notifyRun(jobId, action === 'started'),
    onGatewayReady() {
      service.notifyGatewayReady();
      migration = migration
        .then(() => migrateScheduledTasksToOpenclaw({ store, cronJobService: service }))
        .catch(error => console.error('[Main] Scheduled tasks migration failed:', error));
    },
    getJobDelivery: id => service.getJobDeliverySync(id),
    describeFailure: shownReason,
  };
  engine.alsoBusyWhile(() => service.hasRunningJobs());
  onStop('scheduledTasks', () => service.stopPolling());
  return {
    jobs,
    getCronJobService: () => service,
    /** Has to be called before the runtime starts, which then imports the runs. */
    migrateRuns() {
      // Also covers the lookup of the directory, so a failure in either step leaves the program to
      // start without the old runs.
      try {
        const openclawStateDir = engine.getOpenClawEngineManager().getStateDir();
        migrateScheduledTaskRunsToOpenclaw({ store, openclawStateDir });
      } catch (error) {
        console.error('[Main] Scheduled task run history migration failed:', error);
      }
    },
  };
}
