import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isValidAgentId } from '@shared/cowork/agentId';
import { errorText } from '@shared/errorText';
import { agentSessionsDir, MAIN_AGENT_ID, RunStatus, type SessionEntry } from '@shared/runtime';
import { log } from '../log';
import { AgentSessions } from './agentSessions';
import { newestInstructions } from './instructions';
import { Transcript } from './transcript';

/** How many idle conversations to keep in memory. */
const MAX_RESTING_TRANSCRIPTS = 12;
const MAX_RESTING_BYTES = 128 * 1024 * 1024;

/** The sessions of all agents. */
export class Sessions {
  private readonly agents = new Map<string, AgentSessions>();
  /** By session id, the most recently used last. */
  private readonly transcripts = new Map<string, Transcript>();

  constructor(private readonly stateDir: string) {
    const dir = join(stateDir, 'agents');
    const ids = existsSync(dir) ? readdirSync(dir).filter(isValidAgentId) : [];
    for (const id of ids) {
      try {
        this.agent(id);
      } catch (error) {
        log('sessions', `the sessions of agent ${id} cannot be read: ${errorText(error)}`);
      }
    }
  }

  dispose(): void {
    for (const agent of this.agents.values()) agent.dispose();
  }

  /** Closes runs that were interrupted when the gateway ended, so that their conversations can continue. */
  endInterruptedRuns(): void {
    for (const [key, entry] of this.all()) {
      if (entry.status !== RunStatus.Running) continue;
      try {
        this.change(key, { status: RunStatus.Killed });
        this.transcript(key);
      } catch (error) {
        // For example because the disk is full. Opening this conversation will report it; the others still work.
        log('sessions', `an interrupted run could not be ended: ${errorText(error)}`);
      }
    }
  }

  *all(): Iterable<[key: string, entry: SessionEntry]> {
    for (const agent of this.agents.values()) yield* agent.entries;
  }

  find(key: string): SessionEntry | undefined {
    return this.agentOf(key).entries.get(key);
  }

  /** Changes fields of an entry, and creates it if necessary. Undefined removes a field. */
  change(key: string, changes: Partial<SessionEntry>): SessionEntry {
    const agent = this.agentOf(key);
    const entry = agent.entries.get(key) ?? { sessionId: randomUUID(), updatedAt: Date.now() };
    Object.assign(entry, changes);
    for (const name of Object.keys(changes) as (keyof SessionEntry)[])
      if (entry[name] === undefined) delete entry[name];
    agent.entries.set(key, entry);
    agent.save();
    return entry;
  }

  /** Returns the conversation. A new one starts with the given system instructions. */
  transcript(key: string, instructions?: string): Transcript {
    const { sessionId } = this.find(key) ?? this.change(key, {});
    const known = this.transcripts.get(sessionId);
    if (known) {
      this.transcripts.delete(sessionId);
      this.transcripts.set(sessionId, known);
      return known;
    }
    const opened = Transcript.open(this.transcriptPath(key, sessionId), {
      sessionId,
      sessionKey: key,
      createdAt: Date.now(),
      instructions,
    });
    this.transcripts.set(sessionId, opened);
    return opened;
  }

  mediaDir(key: string): string {
    const { sessionId } = this.find(key) ?? this.change(key, {});
    return join(this.agentOf(key).dir, `${sessionId}.media`);
  }

  /** Removes idle conversations from memory. `isBusy` says which are in use. */
  forgetResting(isBusy: (key: string) => boolean): void {
    const busy = new Set([...this.all()].filter(([key]) => isBusy(key)).map(([, entry]) => entry.sessionId));
    const resting = [...this.transcripts].filter(([id]) => !busy.has(id));
    let bytes = resting.reduce((sum, [, transcript]) => sum + transcript.bytes, 0);
    let count = resting.length;
    for (const [id, transcript] of resting.slice(0, -1)) {
      if (count <= MAX_RESTING_TRANSCRIPTS && bytes <= MAX_RESTING_BYTES) return;
      this.transcripts.delete(id);
      bytes -= transcript.bytes;
      count--;
    }
  }

  /** Starts a new conversation under the same key. Settings and system instructions stay. */
  restart(key: string): void {
    const entry = this.find(key);
    if (!entry) return;
    const old = this.transcript(key);
    const oldId = entry.sessionId;
    const instructions = newestInstructions(old.messages) ?? old.instructions;
    const sessionId = randomUUID();
    const head = { sessionId, sessionKey: key, createdAt: Date.now(), instructions };
    this.transcripts.set(sessionId, Transcript.create(this.transcriptPath(key, sessionId), head));
    this.change(key, {
      sessionId,
      earlierSessionIds: [...(entry.earlierSessionIds ?? []), oldId],
      updatedAt: Date.now(),
      status: undefined,
      totalTokens: undefined,
      compactionCheckpointCount: undefined,
      latestCompactionCheckpoint: undefined,
    });
    this.archive(key, oldId);
  }

  /** Returns the sessions of helpers that worked for these. Those of other agents have conversations of their own. */
  helpersOf(keys: ReadonlySet<string>): string[] {
    return [...this.all()].flatMap(([key, { helper }]) =>
      helper && keys.has(helper.of) && agentIdOf(helper.of) === agentIdOf(key) ? key : [],
    );
  }

  /** Without `deleteTranscript`, the conversations are put away, where they can still be read. */
  remove(keys: readonly string[], deleteTranscript: boolean): void {
    for (const agentId of new Set(keys.map(agentIdOf))) {
      const agent = this.agent(agentId);
      const removed = keys.flatMap(key => {
        const entry = agent.entries.get(key);
        return entry && agent.entries.delete(key) ? { key, ...entry } : [];
      });
      // Written once for all, because it takes longer the more sessions there are.
      agent.save();
      if (deleteTranscript) {
        const ids = removed.flatMap(({ sessionId, earlierSessionIds = [] }) => [sessionId, ...earlierSessionIds]);
        this.deleteConversations(agentId, ids);
      } else for (const { key, sessionId } of removed) this.archive(key, sessionId);
    }
  }

  /** Deletes conversations of an agent, also those that were put away. */
  deleteConversations(agentId: string, ids: readonly string[]): void {
    const sessionIds = new Set(ids);
    const { dir } = this.agent(agentId);
    for (const id of sessionIds) this.transcripts.delete(id);
    for (const name of sessionIds.size > 0 && existsSync(dir) ? readdirSync(dir) : []) {
      if (sessionIds.has(name.split('.', 1)[0]!)) rmSync(join(dir, name), { recursive: true, force: true });
    }
  }

  private archive(key: string, sessionId: string): void {
    this.transcripts.delete(sessionId);
    const path = this.transcriptPath(key, sessionId);
    if (existsSync(path)) renameSync(path, `${path}.deleted.${Date.now()}`);
  }

  private transcriptPath(key: string, sessionId: string): string {
    return join(this.agentOf(key).dir, `${sessionId}.jsonl`);
  }

  private agentOf(key: string): AgentSessions {
    return this.agent(agentIdOf(key));
  }

  private agent(id: string): AgentSessions {
    const known = this.agents.get(id);
    if (known) return known;
    const agent = new AgentSessions(join(this.stateDir, agentSessionsDir(id)));
    this.agents.set(id, agent);
    return agent;
  }
}

/** Returns the agent of a session key. Throws for invalid ids, because the id becomes a directory. */
export function agentIdOf(key: string): string {
  const id = /^agent:([^:]*):/.exec(key)?.[1] ?? MAIN_AGENT_ID;
  if (!isValidAgentId(id)) throw new Error(`the session key names no valid agent: ${key.slice(0, 100)}`);
  return id;
}
