/*
 * Stores the session of a helper, whether it exists already or not. It loads the earlier row, the
 * parent and the agent, merges them into one set of columns, writes these with a single upsert and
 * returns the session as read back. Directory, coding option and execution mode come from the
 * parent first; prompt and skills come from the agent.
 */
import { AgentId } from '@shared/agents/constants';
import { DEFAULT_CODING_OPTIMIZATION_ENABLED } from '@shared/cowork/constants';
import { CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkSession } from '@shared/cowork/records';
import { getAgent } from '../agents';
import type { StoreContext } from '../context';
import { getSession } from './sessions';

/**
 * The parent doesn't have to exist. With an empty agentId, the settings of the main agent are
 * used.
 */
export interface SubagentChildSession {
  id: string;
  parentSessionId: string;
  childSessionKey: string;
  agentId: string;
  title: string;
  task?: string;
  status?: CoworkSessionStatus;
  createdAt?: number;
}

/** Creates or updates the session of a helper, with the settings of its parent and its agent. */
export function upsertSubagentChildSession(store: StoreContext, child: SubagentChildSession): CoworkSession {
  const existing = getSession(store, child.id, 0);
  const parent = getSession(store, child.parentSessionId, 0);
  const agent = getAgent(store, child.agentId || AgentId.Main);
  const now = Date.now();
  // The keys are put into the SQL text as column names, so they have to stay fixed names and never
  // come from input. A refresh without a status sets the session to running again, while the model
  // chosen for an existing session is carried over.
  const columns = {
    title: child.title.trim() || agent?.name || child.agentId,
    claude_session_id: child.childSessionKey,
    status: child.status ?? CoworkSessionStatus.Running,
    cwd: parent?.cwd || agent?.workingDirectory || '',
    system_prompt: agent?.systemPrompt ?? '',
    model_override: existing?.modelOverride ?? '',
    coding_optimized: (parent?.codingOptimized ?? DEFAULT_CODING_OPTIMIZATION_ENABLED) ? 1 : 0,
    execution_mode: parent?.executionMode ?? 'local',
    active_skill_ids: JSON.stringify(agent?.skillIds ?? []),
    agent_id: child.agentId,
    parent_session_id: child.parentSessionId,
    created_at: child.createdAt ?? existing?.createdAt ?? now,
    updated_at: now,
  };
  // An existing session keeps its creation time, pin and fork fields.
  const names = Object.keys(columns);
  // Since created_at is left out here, a createdAt passed for an existing session has no effect.
  const refreshed = names.filter(name => name !== 'created_at').map(name => `${name} = excluded.${name}`);
  // The 0 for pinned applies to new rows only. Names and values come from the same object, so
  // their order matches, with the id bound first.
  store.run(
    `INSERT INTO cowork_sessions (id, pinned, ${names.join(', ')}) VALUES (?, 0, ${names.map(() => '?').join(', ')})
     ON CONFLICT(id) DO UPDATE SET ${refreshed.join(', ')}`,
    [child.id, ...Object.values(columns)],
  );
  // Read again, because the row also has columns that weren't written here, such as the pin.
  const session = getSession(store, child.id, 0);
  if (!session) throw new Error(`Subagent child session ${child.id} could not be loaded`);
  return session;
}
