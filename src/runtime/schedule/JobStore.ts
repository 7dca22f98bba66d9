import { mkdirSync, readFileSync, renameSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson } from '@shared/json';
import { CRON_JOBS_DIR, type CronJob, CronRefusal } from '@shared/runtime';
import { log } from '../log';
import { isMissing, PRIVATE_DIR, replaceFile } from '../sessions/files';
import { readStoredJob } from './jobInput';

/** All jobs with their state. Kept in memory and written after every change. */
export class JobStore {
  private readonly jobs = new Map<string, CronJob>();
  /** Entries that can't be read. They stay in the file, so that nothing is lost. */
  private readonly strangers: unknown[] = [];
  private readonly path: string;
  /** Why the file can't be read. Nothing may be written then. */
  private failure?: Error;

  constructor(stateDir: string) {
    this.path = join(stateDir, CRON_JOBS_DIR, 'jobs.json');
    this.read();
    if (this.failure) log('cron', this.failure.message);
  }

  get all(): CronJob[] {
    return [...this.jobs.values()];
  }

  find(id: string): CronJob | undefined {
    return this.jobs.get(id);
  }

  /** Throws while the jobs can't be read. Another program may hold the file for a moment. */
  check(): void {
    if (this.failure) this.read();
    if (this.failure) throw this.failure;
  }

  /** Stores new versions of jobs in one step. Null removes one. If that fails, all stay as they were. */
  save(changes: Iterable<readonly [id: string, job: CronJob | null]>): void {
    this.check();
    const before = new Map(this.jobs);
    for (const [id, job] of changes) {
      if (job) this.jobs.set(id, job);
      else this.jobs.delete(id);
    }
    try {
      mkdirSync(dirname(this.path), { recursive: true, mode: PRIVATE_DIR });
      const jobs = [...this.jobs.values(), ...this.strangers];
      replaceFile(this.path, `${JSON.stringify({ version: 1, jobs }, null, 2)}\n`);
    } catch (error) {
      this.jobs.clear();
      for (const [id, job] of before) this.jobs.set(id, job);
      throw error;
    }
  }

  /** Takes over jobs from elsewhere. Broken ones are kept too, but never run. */
  adopt(entries: readonly unknown[]): void {
    const known = new Set(this.strangers.map(stranger => JSON.stringify(stranger)));
    const fresh: CronJob[] = [];
    for (const entry of entries) {
      const job = readStoredJob(entry);
      if (!job && !known.has(JSON.stringify(entry))) this.strangers.push(entry);
      if (job && !this.jobs.has(job.id)) fresh.push(job);
    }
    this.save(fresh.map(job => [job.id, job]));
  }

  private read(): void {
    this.failure = undefined;
    try {
      this.load();
    } catch (error) {
      this.failure = new Error(`${CronRefusal.Unreadable} ${errorText(error)}`);
    }
  }

  private load(): void {
    let text: string;
    try {
      text = readFileSync(this.path, 'utf8');
    } catch (error) {
      if (isMissing(error)) return;
      throw error;
    }
    const stored = parseJson(text);
    if (!isRecord(stored) || !Array.isArray(stored.jobs)) {
      const aside = `${this.path}.broken-${Date.now()}`;
      renameSync(this.path, aside);
      log('cron', `the scheduled tasks could not be read and were moved to ${aside}`);
      return;
    }
    for (const entry of stored.jobs) {
      const job = readStoredJob(entry);
      if (job) this.jobs.set(job.id, job);
      else this.strangers.push(entry);
    }
    if (this.strangers.length > 0) log('cron', `${this.strangers.length} scheduled tasks are broken and never run`);
  }
}
