import type { RaiseEvent } from '@shared/runtime';
import type { Approvals } from './approvals';
import type { LiveConfig } from './config/liveConfig';
import type { Sessions } from './sessions/sessions';
import type { Toolbox } from './tools';

/** What the parts of the gateway share. */
export interface Services {
  stateDir: string;
  config: LiveConfig;
  sessions: Sessions;
  raise: RaiseEvent;
  approvals: Approvals;
  /** Loaded when the port is open already. */
  toolbox(): Promise<Toolbox>;
}
