import { formatFileStamp } from '@main/ground/localTime';
import { writeZipFile } from '@main/ground/zipFile';
import { createQueries } from '@main/storage';
import { AgentId } from '@shared/agents/constants';
import { collapseWhitespace, hasText } from '@shared/cowork/text';
import { isRecord, parseJson } from '@shared/json';
import type Database from 'better-sqlite3';
import { ZipFile } from 'yazl';
import { DISPLAY_ORDER } from '../store/messages/messages';

const SESSION_DIAGNOSTICS_SCHEMA_VERSION = 1;
const MAX_TITLE_FILE_NAME_CHARS = 40;
const MAX_SESSION_ID_FILE_NAME_CHARS = 8;

const SESSION_COLUMNS =
  'id, title, claude_session_id, status, pinned, pin_order, cwd, system_prompt, model_override, execution_mode, parent_session_id, forked_from_message_id, forked_at, fork_mode, fork_workspace_path, fork_git_branch, fork_git_base_ref, goal_json, active_skill_ids, agent_id, created_at, updated_at';
const MESSAGE_COLUMNS = 'id, session_id, type, content, metadata, created_at, sequence';
const CAPSULE_COLUMNS = 'session_id, version, revision, capsule_json, updated_at, last_source, last_compacted_at';

interface SessionRow {
  id: string;
  title: string;
  agent_id: string | null;
  [column: string]: unknown;
}

interface MessageRow {
  type: string;
  content: string | null;
  metadata: string | null;
}

interface AgentRow {
  id: string;
  name: string;
  model: string;
  source: string;
  preset_id: string;
  is_default: number;
  enabled: number;
  created_at: number;
  updated_at: number;
}

/** A session as the database has it. */
export interface SessionDiagnostics {
  session: SessionRow;
  messages: MessageRow[];
  capsule: object | null;
  agent: object | null;
}

/** Reads everything in one state of the database, because a turn may be writing. */
export function readSessionDiagnosticsData(db: Database.Database, sessionId: string): SessionDiagnostics | undefined {
  const { getOne, getAll } = createQueries(db);
  const read = db.transaction(() => {
    const session = getOne<SessionRow>(`SELECT ${SESSION_COLUMNS} FROM cowork_sessions WHERE id = ?`, [sessionId]);
    if (!session) return undefined;
    const messages = getAll<MessageRow>(
      `SELECT ${MESSAGE_COLUMNS} FROM cowork_messages WHERE session_id = ? ORDER BY ${DISPLAY_ORDER}`,
      [sessionId],
    );
    const capsule = getOne<object>(`SELECT ${CAPSULE_COLUMNS} FROM cowork_session_capsules WHERE session_id = ?`, [
      sessionId,
    ]);
    const agent = getOne<AgentRow>('SELECT * FROM agents WHERE id = ?', [session.agent_id || AgentId.Main]);
    return { session, messages, capsule: capsule ?? null, agent: agent ? describeAgent(agent) : null };
  });
  return read();
}

const describeAgent = (agent: AgentRow) => ({
  id: agent.id,
  name: agent.name,
  model: agent.model,
  source: agent.source,
  presetId: agent.preset_id,
  isDefault: agent.is_default !== 0,
  enabled: agent.enabled !== 0,
  createdAt: agent.created_at,
  updatedAt: agent.updated_at,
});

export function buildSessionDiagnosticsDefaultFileName(title: string, sessionId: string, now = new Date()): string {
  const name = collapseWhitespace(title.normalize('NFKC').replace(/[^\p{L}\p{M}\p{N} _()-]+/gu, ' '));
  const shortName = [...name].slice(0, MAX_TITLE_FILE_NAME_CHARS).join('').trim() || 'session';
  const id = sessionId.normalize('NFKC').replace(/[^\w-]/g, '');
  const shortId = id.slice(0, MAX_SESSION_ID_FILE_NAME_CHARS) || 'unknown';
  return `crubelai-diagnostics-${shortName}-${shortId}-${formatFileStamp(now)}.zip`;
}

export function buildSessionDiagnosticsStats({ session, messages, capsule }: SessionDiagnostics) {
  const messagesByType: Record<string, number> = {};
  for (const { type } of messages) messagesByType[type] = (messagesByType[type] ?? 0) + 1;
  const lengthsOf = (type?: string) =>
    messages.filter(message => !type || message.type === type).map(({ content }) => content?.length ?? 0);
  const longest = (type?: string) => lengthsOf(type).reduce((most, length) => Math.max(most, length), 0);
  return {
    sessionId: session.id,
    title: session.title,
    totalMessages: messages.length,
    messagesByType,
    visibleRailMessages: messages.filter(isOnRail).length,
    maxContentChars: longest(),
    maxAssistantContentChars: longest('assistant'),
    maxToolResultContentChars: longest('tool_result'),
    totalContentChars: lengthsOf().reduce((sum, length) => sum + length, 0),
    hasContinuityCapsule: capsule !== null,
  };
}

function isOnRail({ type, content, metadata }: MessageRow): boolean {
  if (!hasText(content) || (type !== 'user' && type !== 'assistant')) return false;
  const record = type === 'assistant' && metadata ? parseJson(metadata) : undefined;
  return !(isRecord(record) && record.isThinking === true);
}

interface ArchiveFacts {
  appVersion: string;
  exportedAt: Date;
}

export function buildSessionDiagnosticsArchiveEntries(
  data: SessionDiagnostics,
  { appVersion, exportedAt }: ArchiveFacts,
): [name: string, text: string][] {
  const { session, messages, capsule, agent } = data;
  const entries: [string, string][] = [
    ['session.json', pretty(session)],
    ['messages.jsonl', messages.map(message => `${JSON.stringify(message)}\n`).join('')],
    ['capsule.json', pretty(capsule)],
    ['agent.json', pretty(agent)],
    ['stats.json', pretty(buildSessionDiagnosticsStats(data))],
  ];
  const manifest = {
    schemaVersion: SESSION_DIAGNOSTICS_SCHEMA_VERSION,
    packageType: 'crubelai-session-diagnostics',
    exportedAt: exportedAt.toISOString(),
    appVersion,
    sessionId: session.id,
    title: session.title,
    files: entries.map(([name]) => name),
  };
  return [['manifest.json', pretty(manifest)], ...entries];
}

const pretty = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`;

export async function exportSessionDiagnosticsZip(
  outputPath: string,
  data: SessionDiagnostics,
  facts: ArchiveFacts,
): Promise<void> {
  const zip = new ZipFile();
  for (const [name, text] of buildSessionDiagnosticsArchiveEntries(data, facts)) zip.addBuffer(Buffer.from(text), name);
  zip.end();
  await writeZipFile(zip, outputPath, 'Session diagnostics export timed out');
}
