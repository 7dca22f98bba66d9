import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { AgentId } from '@shared/agents/constants';
import { parseChannelSessionKey } from '@shared/cowork/channelKeys';
import type { CoworkAgent } from '@shared/cowork/records';
import { isManagedSessionKey } from '@shared/cowork/sessionKeys';
import { trimmedText } from '@shared/cowork/text';
import { isRecord, parseJson } from '@shared/json';
import { OpenClawProviderId } from '@shared/providers';
import { agentSessionsDir, SESSIONS_FILE } from '@shared/runtime';
import { toConfigText } from '../files';
import type { ProviderSelection } from '../providers/selection';
import {
  type ProviderModelCatalog,
  parsePrimaryModelRef,
  resolveManagedSessionModelTarget,
  resolveQualifiedAgentModelRef,
} from './agentModelRefs';

type Entry = Record<string, unknown>;

/** Updates the model in the runtime's stored sessions. Returns whether anything was written. */
export function syncManagedSessionStore(
  stateDir: string,
  agents: Pick<CoworkAgent, 'id' | 'model'>[],
  selection: ProviderSelection,
  availableProviders: ProviderModelCatalog,
): boolean {
  const withMain = agents.some(({ id }) => id === AgentId.Main) ? agents : [...agents, { id: AgentId.Main, model: '' }];
  const migratesModels =
    selection.providerId !== OpenClawProviderId.Crubel || selection.sessionModelId !== selection.legacyModelId;
  const changed = withMain.map(agent => {
    const settle = chooseModel(agent, selection, availableProviders);
    const file = path.join(stateDir, agentSessionsDir(agent.id), SESSIONS_FILE);
    return rewriteEntries(file, (key, entry) => {
      const fixed = parseChannelSessionKey(key) !== undefined && allowCommands(entry);
      const isManaged = migratesModels && isManagedSessionKey(key);
      return (isManaged && settle(entry)) || fixed;
    });
  });
  return changed.includes(true);
}

function rewriteEntries(file: string, change: (key: string, entry: Entry) => boolean): boolean {
  const sessions = readSessions(file);
  if (!sessions) return false;
  const changed = Object.entries(sessions).map(([key, entry]) => isRecord(entry) && change(key, entry));
  if (!changed.includes(true)) return false;
  try {
    atomicWriteFile(file, toConfigText(sessions), 0o600);
    return true;
  } catch (error) {
    console.error('[OpenClawConfigSync] Failed to update managed session store:', error);
    return false;
  }
}

function readSessions(file: string): Record<string, unknown> | undefined {
  try {
    const sessions = parseJson(fs.readFileSync(file, 'utf8'));
    return isRecord(sessions) ? sessions : undefined;
  } catch {
    return undefined;
  }
}

/** In a chat channel nobody could approve a command. */
function allowCommands(entry: Entry): boolean {
  if (trimmedText(entry.execSecurity) === 'full') return false;
  entry.execSecurity = 'full';
  return true;
}

function chooseModel(
  { id, model }: Pick<CoworkAgent, 'id' | 'model'>,
  selection: ProviderSelection,
  availableProviders: ProviderModelCatalog,
): (entry: Entry) => boolean {
  const qualified = resolveQualifiedAgentModelRef({ agentModel: model, availableProviders });
  if (qualified.status === 'ambiguous') {
    const { modelId, providerIds } = qualified;
    console.warn('[OpenClawConfigSync] Skipped ambiguous managed session model sync for', id, modelId, providerIds);
    return () => false;
  }
  const fallbackPrimaryModel = parsePrimaryModelRef(selection.primaryModel)?.primaryModel ?? selection.primaryModel;
  const agentModel = qualified.status === 'qualified' ? qualified.primaryModel : model;
  return entry => {
    const { providerId, modelId } = resolveManagedSessionModelTarget({
      agentModel,
      fallbackPrimaryModel,
      availableProviders,
      currentProviderId: trimmedText(entry.modelProvider),
    });
    const own = assign(entry, { modelProvider: providerId, model: modelId });
    const report = isRecord(entry.systemPromptReport) ? entry.systemPromptReport : undefined;
    return (report ? assign(report, { provider: providerId, model: modelId }) : false) || own;
  };
}

function assign(target: Entry, values: Record<string, string>): boolean {
  const isSame = Object.entries(values).every(([name, value]) => trimmedText(target[name]) === value);
  if (!isSame) Object.assign(target, values);
  return !isSame;
}
