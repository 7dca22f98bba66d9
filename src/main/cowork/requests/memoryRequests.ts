/*
 * Serves the requests for the main agent's memory file, for the dreams that the gateway keeps, and
 * for the bootstrap files of any agent. Memory requests work out the path from the engine's state
 * directory and leave reading and writing to the runtime configuration functions. Listing also
 * moves memories from the store into the file, at most once per registration. Dream requests go to
 * the gateway client and fail if there is none, and bootstrap requests first check that the agent
 * exists.
 */
import type { MainBridge } from '@main/bridge';
import {
  addMemoryEntry,
  deleteMemoryEntry,
  getAgentWorkspacePath,
  getMainAgentWorkspacePath,
  migrateSqliteToMemoryMd,
  readBootstrapFile,
  readMemoryEntries,
  readMemoryFileRaw,
  resolveMemoryFilePath,
  searchMemoryEntries,
  updateMemoryEntry,
  writeBootstrapFile,
  writeMemoryFileRaw,
} from '@main/runtimeConfig';
import { AgentId } from '@shared/agents/constants';
import { cowork } from '@shared/cowork/bridge';
import { hasText } from '@shared/cowork/text';
import type { DreamDiary, DreamingStatus } from '@shared/memory/dreaming';
import type { CoworkHandlerDeps } from './deps';

const MIGRATION_KEY = 'openclawMemory.migration.v1.completed';
const MIGRATED_MEMORIES_LIMIT = 200;
const GATEWAY_TIMEOUT_MS = 10_000;

/** Handles requests about the main agent's memory and the files that every agent reads first. */
export function registerMemoryRequests({ handle }: MainBridge, deps: CoworkHandlerDeps): void {
  // A function, so that each request asks for the directory anew and no path from the time of
  // registration is kept.
  const stateDir = () => deps.engine.getOpenClawEngineManager().getStateDir();
  const memoryFile = () => resolveMemoryFilePath(getMainAgentWorkspacePath(stateDir()));
  let memoryMigrationDone = false;

  // Sets the flag before the work, so a failed attempt isn't repeated until the handlers are
  // registered again. The stored '1' carries the result over a restart.
  function migrate(file: string): void {
    if (memoryMigrationDone) return;
    memoryMigrationDone = true;
    migrateSqliteToMemoryMd(file, {
      isMigrationDone: () => deps.settings.get(MIGRATION_KEY) === '1',
      markMigrationDone: () => deps.settings.set(MIGRATION_KEY, '1'),
      // Passed as a function, so that the store is queried only if the migration asks for the
      // texts.
      getActiveMemoryTexts: () =>
        deps
          .getCoworkStore()
          .listUserMemories({ status: 'all', includeDeleted: false, limit: MIGRATED_MEMORIES_LIMIT })
          .map(({ text }) => text),
    });
  }

  handle(cowork.listMemoryEntries, 'Failed to list memory entries', request => {
    const file = memoryFile();
    migrate(file);
    // A blank query such as '  ' trims to '' and lists everything instead of searching.
    const query = request?.query?.trim();
    return { entries: query ? searchMemoryEntries(file, query) : readMemoryEntries(file) };
  });

  handle(cowork.createMemoryEntry, 'Failed to create memory entry', ({ text }) => ({
    entry: addMemoryEntry(memoryFile(), text),
  }));

  handle(cowork.updateMemoryEntry, 'Failed to update memory entry', ({ id, text }) => {
    if (!hasText(text)) throw new Error('Memory text is required');
    const entry = updateMemoryEntry(memoryFile(), id, text);
    if (!entry) throw new Error('Memory entry not found');
    return { entry };
  });

  handle(cowork.deleteMemoryEntry, 'Failed to delete memory entry', ({ id }) => {
    if (!deleteMemoryEntry(memoryFile(), id)) throw new Error('Memory entry not found');
  });

  handle(cowork.getMemoryStats, 'Failed to get memory stats', () => {
    const total = readMemoryEntries(memoryFile()).length;
    // The counts come from the entries in the file alone: two entries give total, created and
    // explicit 2, and the others 0.
    return { stats: { total, created: total, stale: 0, deleted: 0, explicit: total, implicit: 0 } };
  });

  handle(cowork.getDreamingStatus, 'Failed to fetch dreaming status', async () => {
    const answer = await askGateway<{ dreaming?: DreamingStatus }>('doctor.memory.status');
    return { data: answer?.dreaming ?? null };
  });

  handle(cowork.getDreamDiary, 'Failed to fetch dream diary', async () => ({
    data: await askGateway<DreamDiary>('doctor.memory.dreamDiary'),
  }));

  // Throws when there is no client instead of starting a gateway. The handler then answers with
  // that message.
  async function askGateway<Answer>(method: string): Promise<Answer> {
    const client = deps.getGatewayClient();
    if (!client) throw new Error('Gateway client not available');
    return client.request(method, {}, { timeoutMs: GATEWAY_TIMEOUT_MS });
  }

  handle(cowork.readMemoryFileRaw, 'Failed to read memory file', () => ({
    content: readMemoryFileRaw(memoryFile()),
  }));

  handle(cowork.writeMemoryFileRaw, 'Failed to write memory file', ({ content }) =>
    writeMemoryFileRaw(memoryFile(), content),
  );

  handle(cowork.readBootstrapFile, 'Failed to read file', (fileName, options) => ({
    content: readBootstrapFile(resolveExistingAgentWorkspacePath(options?.agentId), fileName),
  }));

  handle(cowork.writeBootstrapFile, 'Failed to write file', (fileName, content, options) =>
    writeBootstrapFile(resolveExistingAgentWorkspacePath(options?.agentId), fileName, content),
  );

  function resolveExistingAgentWorkspacePath(agentId?: string): string {
    // A missing or blank id means the main agent, which needs no lookup. Any other id has to
    // belong to an agent before a path is built from it.
    const id = agentId?.trim() || AgentId.Main;
    if (id !== AgentId.Main && !deps.getAgentManager().getAgent(id)) throw new Error(`Agent ${id} not found`);
    return getAgentWorkspacePath(stateDir(), id);
  }
}
