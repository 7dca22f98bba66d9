/*
 * Stores agents in the `agents` table and translates between its rows and the records the app
 * uses. Writing functions check texts and normalise lists first, then mostly read the result back
 * from the database, so callers get what was really stored. An agent's sessions hang on its id, so
 * creating and deleting agents also removes sessions under that id. When sessions go, memories
 * that lost their source are marked afterwards.
 */
import { randomUUID } from 'node:crypto';
import { normalizeAgentAvatarIcon } from '@shared/agents/avatars';
import { AgentId } from '@shared/agents/constants';
import { isValidAgentId } from '@shared/cowork/agentId';
import type { CoworkAgent, CreateAgentRequest, UpdateAgentRequest } from '@shared/cowork/records';
import { parseJson } from '@shared/json';
import type { StoreContext } from './context';
import { markOrphanImplicitMemoriesStale } from './memories/userMemories';
import { deleteSessionRows, SESSION_AGENT } from './sessions/sessions';

/**
 * Leaves room for a suffix: 50 characters, a dash and 13 digits of the time make 64.
 */
const DERIVED_ID_MAX_CHARS = 50;

/**
 * Maps fields of a request to columns. The same list decides which fields must be texts and which
 * ones an update can write, so a new text column belongs here, in `AgentRow`, in `toAgent` and in
 * the INSERT.
 */
const TEXT_FIELDS = {
  name: 'name',
  description: 'description',
  systemPrompt: 'system_prompt',
  identity: 'identity',
  model: 'model',
  workingDirectory: 'working_directory',
} as const;

interface AgentRow {
  id: string;
  name: string | null;
  description: string | null;
  system_prompt: string | null;
  identity: string | null;
  model: string | null;
  working_directory: string | null;
  icon: string | null;
  skill_ids: string | null;
  subagent_allow_agent_ids: string | null;
  enabled: number;
  is_default: number;
  pinned: number;
  pin_order: number | null;
  source: CoworkAgent['source'];
  preset_id: string | null;
  sort_order: number | null;
  created_at: number;
  updated_at: number;
}

export function getAgent(store: StoreContext, id: string): CoworkAgent | null {
  const row = store.getOne<AgentRow>('SELECT * FROM agents WHERE id = ?', [id]);
  return row ? toAgent(row) : null;
}

/**
 * Agents without a position come last. Equal positions are settled by creation time and then by
 * row, which keeps the order stable.
 */
export function listAgents(store: StoreContext): CoworkAgent[] {
  return store
    .getAll<AgentRow>('SELECT * FROM agents ORDER BY sort_order IS NULL, sort_order, created_at, rowid')
    .map(toAgent);
}

export function createAgent(store: StoreContext, request: CreateAgentRequest): CoworkAgent {
  requireTexts(request, ['name'], ['id', 'icon', 'source', 'presetId', ...Object.keys(TEXT_FIELDS)]);
  const id = chooseAgentId(store, request);
  const now = Date.now();
  // Sessions may still carry this id from an earlier agent, and the new one must not inherit them.
  // Deleting them and inserting the agent share a transaction, so a failed insert doesn't cost the
  // sessions.
  const removed = store.inTransaction(() => {
    const leftovers = deleteSessionsForAgent(store, id);
    // A new agent is enabled, not the default and not pinned. It goes to the end: after a highest
    // position of 3 it gets 4, and in an empty table 1.
    store.run(
      `INSERT INTO agents (id, name, description, system_prompt, identity, model, working_directory, icon, skill_ids,
         subagent_allow_agent_ids, enabled, is_default, pinned, pin_order, source, preset_id, sort_order, created_at,
         updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 1, 0, 0, NULL, ?, ?,
         (SELECT COALESCE(MAX(sort_order), 0) + 1 FROM agents), ?, ?)`,
      [
        id,
        request.name,
        request.description ?? '',
        request.systemPrompt ?? '',
        request.identity ?? '',
        request.model ?? '',
        request.workingDirectory ?? '',
        normalizeAgentAvatarIcon(request.icon),
        JSON.stringify(normalizeStringIdList(request.skillIds)),
        JSON.stringify(normalizeStringIdList(request.subagentAllowAgentIds)),
        request.source ?? 'custom',
        request.presetId ?? '',
        now,
        now,
      ],
    );
    return leftovers;
  });
  if (removed.length > 0) markOrphanImplicitMemoriesStale(store);
  return getAgent(store, id)!;
}

/**
 * Changes only the fields that are given: `undefined` leaves a column alone, while an empty text
 * is written. Returns null for an unknown agent, before the updates are even checked.
 */
export function updateAgent(store: StoreContext, id: string, updates: UpdateAgentRequest): CoworkAgent | null {
  const agent = getAgent(store, id);
  if (!agent) return null;
  requireTexts(updates, [], ['icon', ...Object.keys(TEXT_FIELDS)]);

  // `updated_at` is always set, so the UPDATE below has at least one column even for an empty
  // request.
  const columns: Record<string, unknown> = { updated_at: Date.now() };
  for (const [field, column] of Object.entries(TEXT_FIELDS)) {
    columns[column] = updates[field as keyof typeof TEXT_FIELDS];
  }
  if (updates.icon !== undefined) columns.icon = normalizeAgentAvatarIcon(updates.icon);
  if (updates.skillIds !== undefined) columns.skill_ids = JSON.stringify(normalizeStringIdList(updates.skillIds));
  if (updates.subagentAllowAgentIds !== undefined) {
    columns.subagent_allow_agent_ids = JSON.stringify(normalizeStringIdList(updates.subagentAllowAgentIds));
  }
  if (updates.enabled !== undefined) columns.enabled = updates.enabled ? 1 : 0;
  if (updates.sortOrder !== undefined) columns.sort_order = updates.sortOrder;
  if (updates.pinned !== undefined) {
    columns.pinned = updates.pinned ? 1 : 0;
    // Pinning again keeps the number. An unpinned agent reads as null here, so it gets the next
    // one.
    columns.pin_order = updates.pinned ? (agent.pinOrder ?? nextPinOrder(store)) : null;
  }

  // The column names come from the code above and not from the request's keys; the values are
  // bound as parameters.
  const given = Object.entries(columns).filter(([, value]) => value !== undefined);
  store.run(`UPDATE agents SET ${given.map(([column]) => `${column} = ?`).join(', ')} WHERE id = ?`, [
    ...given.map(([, value]) => value),
    id,
  ]);
  return getAgent(store, id);
}

/** Moves these agents to the front. The others keep their order. */
export function reorderAgents(store: StoreContext, agentIds: string[]): CoworkAgent[] {
  const agents = listAgents(store);
  const known = new Set(agents.map(agent => agent.id));
  // Unknown ids are dropped, so that they don't use up positions.
  const first = normalizeStringIdList(agentIds).filter(id => known.has(id));
  if (first.length === 0) return agents;

  // A set keeps the place of the first insertion. With `c, a` in front and `main, a, b, c` known,
  // the order is `c, a, main, b`.
  const order = new Set([...first, ...known]);
  const now = Date.now();
  // Numbers all agents from 1, which also gives a position to those that had none.
  store.inTransaction(() => {
    let position = 1;
    for (const id of order) {
      store.run('UPDATE agents SET sort_order = ?, updated_at = ? WHERE id = ?', [position++, now, id]);
    }
  });
  return listAgents(store);
}

/** Deletes an agent and its sessions. The default agent can't be deleted. */
export function deleteAgent(store: StoreContext, id: string): boolean {
  if (id === AgentId.Main) return false;
  const deleted = store.inTransaction(() => {
    // Zero changed rows means that the agent is unknown or a default one, and then its sessions
    // must stay.
    if (store.run('DELETE FROM agents WHERE id = ? AND is_default = 0', [id]) === 0) return false;
    deleteSessionsForAgent(store, id);
    // Another agent may get the same id, but not the right to help.
    for (const { id: other, subagentAllowAgentIds: allowed } of listAgents(store)) {
      if (!allowed.includes(id)) continue;
      updateAgent(store, other, { subagentAllowAgentIds: allowed.filter(each => each !== id) });
    }
    return true;
  });
  // Runs after the transaction, when the sessions and the agent are gone.
  if (deleted) markOrphanImplicitMemoriesStale(store);
  return deleted;
}

/** Sets the model of agents that have none. Returns their number. */
export function backfillEmptyAgentModels(store: StoreContext, modelId: string): number {
  // The id is stored trimmed. A blank one would leave the agents as empty as before, so it returns
  // 0 without writing.
  const model = modelId.trim();
  if (!model) return 0;
  return store.run("UPDATE agents SET model = ?, updated_at = ? WHERE TRIM(COALESCE(model, '')) = ''", [
    model,
    Date.now(),
  ]);
}

export function listSessionIdsByAgent(store: StoreContext, agentId: string): string[] {
  return store
    .getAll<{ id: string }>(`SELECT id FROM cowork_sessions WHERE ${SESSION_AGENT} = ?`, [agentId])
    .map(row => row.id);
}

/**
 * Goes by the id in the sessions alone, so it works whether or not the agent's row exists. Returns
 * the ids of the deleted sessions.
 */
function deleteSessionsForAgent(store: StoreContext, agentId: string): string[] {
  const ids = listSessionIdsByAgent(store, agentId);
  if (ids.length > 0) deleteSessionRows(store, ids);
  return ids;
}

function chooseAgentId(store: StoreContext, { id, name }: CreateAgentRequest): string {
  // An empty id counts as none and is derived from the name. A given one isn't repaired: it must
  // be valid as it is.
  let chosen = id || deriveAgentId(name);
  if (!isValidAgentId(chosen)) {
    throw new Error(`Invalid agent id "${chosen}": use letters, digits, ".", "_" and "-".`);
  }
  // Repeats until the id is free, because the one with the suffix can be taken too. `First` and
  // `Second` with the same id thus both get stored, the second under a longer or shortened id.
  while (store.getOne('SELECT id FROM agents WHERE id = ?', [chosen])) {
    chosen = `${chosen.slice(0, DERIVED_ID_MAX_CHARS)}-${Date.now()}`;
  }
  return chosen;
}

function deriveAgentId(name: string): string {
  // Runs of other characters become one dash, so removing a single dash at each end is enough. The
  // end is trimmed after the cut, which can itself leave a dash there. A name without Latin
  // letters or digits leaves nothing, hence the UUID.
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, DERIVED_ID_MAX_CHARS)
    .replace(/-$/, '');
  return slug || randomUUID();
}

/**
 * An aggregate without GROUP BY returns a row even if no agent is pinned, and then the result is
 * 1.
 */
function nextPinOrder(store: StoreContext): number {
  return store.getOne<{ next: number }>('SELECT COALESCE(MAX(pin_order), 0) + 1 AS next FROM agents WHERE pinned = 1')!
    .next;
}

/**
 * Missing texts become empty ones, so callers needn't handle null there. `pinOrder` is null unless
 * the agent is pinned, which `updateAgent` relies on, and `sortOrder` can be null as well.
 */
function toAgent(row: AgentRow): CoworkAgent {
  return {
    id: row.id,
    name: row.name ?? '',
    description: row.description ?? '',
    systemPrompt: row.system_prompt ?? '',
    identity: row.identity ?? '',
    model: row.model ?? '',
    workingDirectory: row.working_directory ?? '',
    icon: row.icon ?? '',
    skillIds: parseStringIdList(row.skill_ids),
    subagentAllowAgentIds: parseStringIdList(row.subagent_allow_agent_ids),
    enabled: row.enabled === 1,
    pinned: row.pinned === 1,
    isDefault: row.is_default === 1,
    pinOrder: row.pinned === 1 ? row.pin_order : null,
    sortOrder: row.sort_order,
    source: row.source,
    presetId: row.preset_id ?? '',
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}

function parseStringIdList(text: string | null): string[] {
  return text ? normalizeStringIdList(parseJson(text)) : [];
}

/**
 * Trims before removing duplicates, so `' pdf '` and `'pdf'` become one, at the place of the
 * first. Anything but an array gives an empty list, and values that aren't strings are dropped.
 */
function normalizeStringIdList(values: unknown): string[] {
  if (!Array.isArray(values)) return [];
  const ids = values.filter(value => typeof value === 'string').map(value => value.trim());
  return [...new Set(ids)].filter(Boolean);
}

/**
 * Throws at the first field that doesn't fit. `required` only has an effect for names that are
 * also in `fields`. An optional field may be undefined but not null, and an empty text passes even
 * where one is required.
 */
function requireTexts(request: object, required: string[], fields: string[]): void {
  const values = request as Record<string, unknown>;
  for (const field of fields) {
    const isMissing = values[field] === undefined;
    if (isMissing ? required.includes(field) : typeof values[field] !== 'string') {
      throw new Error(`The agent's ${field} must be a text.`);
    }
  }
}
