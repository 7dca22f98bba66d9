import type { RaiseEvent } from '@shared/runtime';
import type { Approvals } from './approvals';
import type { LiveConfig } from './config/liveConfig';
import type { Scheduler } from './schedule/Scheduler';
import type { Sessions } from './sessions/sessions';
import type { Toolbox } from './tools';

/** Shared by all parts of the gateway. */
export interface Services {
  stateDir: string;
  config: LiveConfig;
  sessions: Sessions;
  raise: RaiseEvent;
  approvals: Approvals;
  /** Loaded after the port is open, to start faster. The same holds for the scheduler. */
  toolbox(): Promise<Toolbox>;
  scheduler(): Promise<Scheduler>;
}
