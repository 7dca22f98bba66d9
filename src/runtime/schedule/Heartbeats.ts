import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildHeartbeatSessionKey } from '@shared/cowork/sessionKeys';
import { errorText } from '@shared/errorText';
import { MAIN_AGENT_ID } from '@shared/runtime';
import { agentSettings } from '../config/agent';
import { readDuration } from '../config/duration';
import { log } from '../log';
import { Run } from '../run/Run';
import type { Runs } from '../run/Runs';
import type { Services } from '../services';
import { unwatchedNote } from './jobRun';

const LONGEST_SLEEP_MS = 60_000;

/** Lets each agent do regularly what its HEARTBEAT.md asks for, when no other run is active. */
export class Heartbeats {
  private timer?: NodeJS.Timeout;
  private readonly startedAt = Date.now();
  /** By agent. */
  private readonly lastBeats = new Map<string, number>();

  constructor(
    private readonly services: Services,
    private readonly runs: Runs,
  ) {
    this.sleep();
  }

  dispose(): void {
    clearTimeout(this.timer);
  }

  /** Zero if the user has switched heartbeats off. */
  private get interval(): number {
    return readDuration(this.services.config.current.agents?.defaults?.heartbeat?.every) ?? 0;
  }

  private sleep(): void {
    this.timer = setTimeout(() => this.look(), Math.min(this.interval || LONGEST_SLEEP_MS, LONGEST_SLEEP_MS));
  }

  /** Begins one run at most. The next agent follows at the next look. */
  private look(): void {
    this.sleep();
    const { interval } = this;
    const now = Date.now();
    for (const { id } of this.services.config.current.agents?.list ?? [{ id: MAIN_AGENT_ID }]) {
      if (!interval || !this.runs.idle) return;
      // The clock may have been set back.
      if (Math.abs(now - (this.lastBeats.get(id) ?? this.startedAt)) < interval) continue;
      this.lastBeats.set(id, now);
      try {
        this.beat(id);
      } catch (error) {
        log('heartbeat', `${id} had none: ${errorText(error)}`);
      }
    }
  }

  private beat(agentId: string): void {
    const { config, sessions, stateDir } = this.services;
    const path = join(agentSettings(config.current, agentId, stateDir).workspace, 'HEARTBEAT.md');
    if (!existsSync(path) || !asksForSomething(readFileSync(path, 'utf8'))) return;
    const sessionKey = buildHeartbeatSessionKey(agentId);
    sessions.remove([sessionKey], true);
    sessions.change(sessionKey, { origin: { label: 'heartbeat' } });
    const request = { sessionKey, message: promptFor(path), idempotencyKey: randomUUID(), deliver: false };
    const errand = { note: unwatchedNote('This is a heartbeat') };
    this.runs.enter(new Run(request.idempotencyKey, sessionKey, agentId, request, undefined, errand));
  }
}

/** Headings and comments alone cost no model call. */
export const asksForSomething = (text: string): boolean =>
  text
    .replace(/<!--[\s\S]*?(-->|$)/g, '')
    .split('\n')
    .some(line => line.trim() && !/^\s*#{1,6}(\s|$)/.test(line));

/** By these words, the workbench knows that the user did not write this. */
const promptFor = (path: string) => `Read HEARTBEAT.md if it exists (${path}), and do what it asks for at this time.
When reading HEARTBEAT.md, keep to its words. Do not infer or repeat old tasks from prior chats.
If there is nothing to do, reply HEARTBEAT_OK.`;
