/*
 * Looks at intervals whether a sweep over the main agent's notes is due, and runs one at a time. A
 * look goes from the settings and the idle check to `isDue`, and from there to `dream`. `asleep`
 * guards that whole chain, while `triedAt` carries the time of one attempt into the next due
 * check. Settings and workspace are read from the current config at each use, so a change applies
 * from the next look on.
 */
import { statSync } from 'node:fs';
import { errorText } from '@shared/errorText';
import { recordOf } from '@shared/json';
import type { DreamDiary, DreamingStatus } from '@shared/memory/dreaming';
import { MAIN_AGENT_ID, OPENCLAW_MEMORY_CORE_PLUGIN_ID } from '@shared/runtime';
import { agentSettings } from '../../config/agent';
import { log } from '../../log';
import type { Runs } from '../../run/Runs';
import type { Services } from '../../services';
import { isMemoryOff, type MemoryOwner, notesOf } from '../files';

const FIRST_LOOK_MS = 5_000;
const LOOK_MS = 60_000;
const DEFAULT_FREQUENCY = '0 3 * * *';

/**
 * Moves notes of the main agent into its lasting memory at the scheduled times, when no run is active. After sleep or a
 * restart, missed times are made up for once.
 */
export class Dreaming {
  private readonly stopping = new AbortController();
  private readonly timers: NodeJS.Timeout[];
  private asleep = false;
  /**
   * Start of the latest attempt in milliseconds, kept in memory only: after a restart, the
   * recorded sweep alone counts.
   */
  private triedAt = 0;

  constructor(
    private readonly services: Services,
    private readonly runs: Runs,
  ) {
    const look = () => void this.look();
    // Without `unref`, these timers would keep the process from ending.
    this.timers = [setTimeout(look, FIRST_LOOK_MS).unref(), setInterval(look, LOOK_MS).unref()];
  }

  dispose(): void {
    for (const timer of this.timers) clearTimeout(timer);
    // Reaches a running sweep through its signal, and keeps `look` from logging the error this may
    // cause.
    this.stopping.abort();
  }

  async status(): Promise<DreamingStatus> {
    const { enabled, frequency } = this.settings;
    const { dreamingStatus } = await import('./status');
    return dreamingStatus(this.owner, enabled, frequency);
  }

  async diary(): Promise<DreamDiary> {
    const { readDiary } = await import('./diary');
    return { content: readDiary(this.owner.workspace) };
  }

  private get settings(): { enabled: boolean; frequency: string } {
    const dreaming = this.services.config.current.plugins?.entries?.[OPENCLAW_MEMORY_CORE_PLUGIN_ID]?.config?.dreaming;
    const { enabled, frequency } = recordOf(dreaming);
    return {
      enabled: enabled === true && !isMemoryOff(this.services.stateDir),
      frequency: typeof frequency === 'string' && frequency.trim() ? frequency : DEFAULT_FREQUENCY,
    };
  }

  private get owner(): MemoryOwner {
    const { config, stateDir } = this.services;
    const { workspace } = agentSettings(config.current, MAIN_AGENT_ID, stateDir);
    return { agentId: MAIN_AGENT_ID, workspace, stateDir };
  }

  private async look(): Promise<void> {
    // An active run only postpones the sweep, because the missed moment is still due at a later
    // look.
    if (this.asleep || !this.settings.enabled || !this.runs.idle) return;
    this.asleep = true;
    try {
      if (await this.isDue()) await this.dream();
    } catch (error) {
      if (!this.stopping.signal.aborted) log('memory', `dreaming failed: ${errorText(error)}`);
    } finally {
      this.asleep = false;
    }
  }

  private async isDue(): Promise<boolean> {
    const [{ nextMoment }, { readDreamRecord }] = await Promise.all([
      import('../../schedule/moments'),
      import('./signals'),
    ]);
    const { stateDir, agentId, workspace } = this.owner;
    const [oldest] = notesOf(workspace);
    if (!oldest) return false;
    // Before the first sweep, the age of the oldest note counts.
    const since = readDreamRecord(stateDir, agentId).lastSweepAt ?? statSync(oldest.path).mtimeMs;
    // With the default schedule, a last sweep on Monday at 03:00 and a look on Thursday at 09:00,
    // the next moment is Tuesday 03:00, so it is due. Once `triedAt` is Thursday 09:00, the next
    // is Friday 03:00: the days between are not repeated.
    const next = nextMoment(this.settings.frequency, new Date(Math.max(since, this.triedAt)));
    return next !== undefined && next.getTime() <= Date.now();
  }

  private async dream(): Promise<void> {
    // Set before anything can fail, so that an error or a missing model waits for the next
    // scheduled moment instead of being tried again every minute.
    this.triedAt = Date.now();
    const { config, stateDir } = this.services;
    const [{ sweep }, { findModel }] = await Promise.all([import('./sweep'), import('../../models/catalog')]);
    const { model } = agentSettings(config.current, MAIN_AGENT_ID, stateDir);
    if (!model) return;
    const asked = await sweep(this.owner, findModel(config.current, model), this.stopping.signal);
    if (asked) log('memory', 'the notes of the last days are settled');
  }
}
