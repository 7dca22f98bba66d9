/*
 * Carries jobs, their states and their run logs from an older folder into the current store. The
 * logs are merged first, because merging yields a run count per job; then the jobs are joined with
 * their states, adopted, and given the counts that differ. A step that throws adds a line to the
 * returned problems, and the steps after it still run.
 */
import { type Dirent, existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson } from '@shared/json';
import type { OpenClawConfig } from '@shared/runtime';
import { SessionTarget, WakeMode } from '@shared/scheduledTasks/enums';
import { JobStore } from './JobStore';
import { isPlainId } from './jobInput';
import { RunLog } from './RunLog';

const LOG_SUFFIX = '.jsonl';

/**
 * Takes over the jobs and runs that earlier versions kept beside the store that the configuration names. What is known
 * already stays as it is, so this can be repeated. Returns what could not be taken.
 */
export function importOldJobs(configPath: string, stateDir: string): string[] {
  const problems: string[] = [];
  // Undefined also stands for a failed step, so callers fall back with `?.` or `?? []`.
  const attempt = <Result>(what: string, work: () => Result): Result | undefined => {
    try {
      return work();
    } catch (error) {
      problems.push(`${what}: ${errorText(error)}`);
      return undefined;
    }
  };
  const config = attempt('configuration', () => readOldFile(configPath)) as OpenClawConfig | undefined;
  // The `runs` folder and `jobs-state.json` are looked for beside this file, so a configured path
  // moves them too.
  const oldStore = String(config?.cron?.store ?? join(stateDir, 'cron/jobs.json'));
  const dir = dirname(oldStore);
  const store = new JobStore(stateDir);
  const runLog = new RunLog(stateDir);

  const runCounts = new Map<string, number>();
  for (const { name } of attempt('runs', () => logsIn(join(dir, 'runs'))) ?? []) {
    attempt(name, () => {
      const jobId = name.slice(0, -LOG_SUFFIX.length);
      // `tea.jsonl` gives the id `tea`. Throwing here skips this one log and leaves the others to
      // be merged.
      if (!isPlainId(jobId)) throw new Error('its name is no id of a job');
      runCounts.set(jobId, runLog.merge(jobId, readFileSync(join(dir, 'runs', name), 'utf8')));
    });
  }

  attempt('jobs', () => {
    const states = readOldFile(join(dir, 'jobs-state.json'));
    store.adopt(jobsIn(readOldFile(oldStore)).map(job => withState(job, states)));
    // Must come after `adopt`, so that jobs just taken over get their counts too. A job without a
    // merged log keeps the count it has.
    const counted = store.all.flatMap(job => {
      const runCount = runCounts.get(job.id);
      const isSame = runCount === undefined || runCount === job.state.runCount;
      return isSame ? [] : [[job.id, { ...job, state: { ...job.state, runCount } }] as const];
    });
    if (counted.length > 0) store.save(counted);
  });
  return problems;
}

function logsIn(dir: string): Dirent[] {
  if (!existsSync(dir)) return [];
  return readdirSync(dir, { withFileTypes: true }).filter(entry => entry.isFile() && entry.name.endsWith(LOG_SUFFIX));
}

/** Returns undefined if there is no such file. */
function readOldFile(path: string): unknown {
  if (!existsSync(path)) return undefined;
  const content = parseJson(readFileSync(path, 'utf8'));
  if (content === undefined) throw new Error(`${path} is no JSON`);
  return content;
}

function jobsIn(stored: unknown): unknown[] {
  // Both `{ jobs: [...] }` and a bare array are accepted.
  const jobs = isRecord(stored) ? stored.jobs : stored;
  return Array.isArray(jobs) ? jobs : [];
}

/** The states were in the jobs, later in a file of their own. */
function withState(job: unknown, stored: unknown): unknown {
  if (!isRecord(job)) return job;
  // The states may lie under `jobs` or at the top level, keyed by job id.
  const states = isRecord(stored) && isRecord(stored.jobs) ? stored.jobs : stored;
  const own = isRecord(states) ? states[String(job.id)] : undefined;
  const state = isRecord(own) && isRecord(own.state) ? own.state : own;
  // Later spreads win: the defaults fill in keys that the job lacks, and the separate state
  // overrides the job's own, key by key.
  return {
    enabled: true,
    sessionTarget: SessionTarget.Isolated,
    wakeMode: WakeMode.Now,
    createdAtMs: 0,
    updatedAtMs: 0,
    ...job,
    state: { ...(isRecord(job.state) && job.state), ...(isRecord(state) && state) },
  };
}
