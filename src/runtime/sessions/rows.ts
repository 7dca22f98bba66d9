import { hasText } from '@shared/cowork/text';
import type { OpenClawConfig, SessionEntry, SessionRow, SessionsListParams } from '@shared/runtime';

const refOf = (provider?: string, model?: string) => (provider && model ? `${provider}/${model}` : model);

/** Returns a session as clients see it. Models are full references, because ids can contain slashes. */
export function toRow(key: string, entry: SessionEntry, hasActiveRun: boolean, config: OpenClawConfig): SessionRow {
  // Prefer the model chosen for the session. The last used model is unreliable, because the workbench overwrites it
  // with the agent's.
  const [provider, model] = entry.modelOverride
    ? [entry.providerOverride, entry.modelOverride]
    : [entry.modelProvider, entry.model];
  const window = config.models?.providers?.[provider ?? '']?.models?.find(({ id }) => id === model)?.contextWindow;
  return {
    key,
    sessionId: entry.sessionId,
    updatedAt: entry.updatedAt,
    status: entry.status,
    hasActiveRun,
    totalTokens: entry.totalTokens,
    contextTokens: window ?? entry.contextTokens,
    compactionCheckpointCount: entry.compactionCheckpointCount ?? 0,
    latestCompactionCheckpoint: entry.latestCompactionCheckpoint,
    model: refOf(provider, model),
    modelProvider: provider,
    modelOverride: refOf(entry.providerOverride, entry.modelOverride) ?? null,
    providerOverride: entry.providerOverride ?? null,
    thinkingLevel: entry.thinkingLevel,
    goal: entry.goal ?? null,
    origin: entry.origin,
  };
}

const DEFAULT_LIMIT = 50;

/** Sorts by time. When searching, an exact key comes first. */
export function selectRows(rows: SessionRow[], { limit, activeMinutes, search }: SessionsListParams): SessionRow[] {
  const since = activeMinutes === undefined ? 0 : Date.now() - activeMinutes * 60_000;
  const wanted = hasText(search) ? search.trim().toLowerCase() : '';
  const isExact = (row: SessionRow) => (wanted && row.key.toLowerCase() === wanted ? 1 : 0);
  return rows
    .filter(row => (row.updatedAt >= since || row.hasActiveRun) && row.key.toLowerCase().includes(wanted))
    .sort((a, b) => isExact(b) - isExact(a) || b.updatedAt - a.updatedAt)
    .slice(0, limit ?? DEFAULT_LIMIT);
}
