/*
 * Removes outdated sessions, first a minute after the start and then every hour. A sweep gets two
 * lists of keys, leaves out those with a busy run and removes the rest in two calls. An error is
 * logged, so that the next sweep still comes.
 */
import { errorText } from '@shared/errorText';
import type { LiveConfig } from '../config/liveConfig';
import { log } from '../log';
import type { Runs } from '../run/Runs';
import type { Services } from '../services';
import { outdatedSessions } from './retention';
import type { Sessions } from './sessions';

const FIRST_SWEEP_MS = 60_000;
const SWEEP_MS = 60 * 60_000;

/** Removes outdated sessions from time to time. Returns what ends that. */
export function startSweeping(services: Services, runs: Runs): () => void {
  const work = () => {
    try {
      sweep(services, runs);
    } catch (error) {
      log('sessions', `old sessions could not be removed: ${errorText(error)}`);
    }
  };
  const timers = [setTimeout(work, FIRST_SWEEP_MS), setInterval(work, SWEEP_MS)];
  // In Node, clearTimeout ends an interval too, so one call fits both timers.
  return () => timers.forEach(clearTimeout);
}

interface Swept {
  sessions: Sessions;
  config: Pick<LiveConfig, 'current'>;
}

export function sweep({ sessions, config }: Swept, runs: Pick<Runs, 'isBusy'>): void {
  const outdated = outdatedSessions(sessions.all(), config.current, Date.now());
  const ofJobs = outdated.runs.filter(key => !runs.isBusy(key));
  // Looked up before the job sessions are removed. The set below merges helpers that are outdated
  // themselves.
  const helpers = sessions.helpersOf(new Set(ofJobs));
  const others = outdated.others.filter(key => !runs.isBusy(key));
  sessions.remove(ofJobs, false);
  sessions.remove([...new Set([...helpers, ...others])], true);
}
