/*
 * Checks how model references are parsed, completed and migrated, and how agents become
 * configuration entries. All lookups share one small catalogue in which some model ids occur under
 * several providers, so the same id can be clear in one case and doubtful in another. Console
 * warnings are replaced where a case expects them, and restored afterwards.
 */
import path from 'node:path';
import { describe, expect, test, vi } from 'vitest';
import { type AgentEntryInput, buildAgentEntry, buildManagedAgentEntries } from './agentEntries';
import { migrateAgentModelRefs } from './agentModelMigration';
import {
  parsePrimaryModelRef,
  resolveManagedSessionModelTarget,
  resolveQualifiedAgentModelRef,
  resolveServerModelRefForRun,
} from './agentModelRefs';

/**
 * "shared" belongs to two ordinary providers and "account" to an ordinary one and the server,
 * while "kimi" and "server-only" occur once. The cases below depend on this overlap.
 */
const availableProviders = {
  'openai-codex': ['gpt'],
  moonshot: ['kimi', 'shared'],
  custom_0: ['shared', 'account'],
  'crubelai-server': ['account', 'server-only'],
};

// Only the first slash separates, so a model id may contain more of them. Both parts are trimmed,
// and a reference with either part empty names nothing.
test.each([
  [' openrouter / anthropic/claude ', 'openrouter', 'anthropic/claude'],
  ['kimi', undefined, undefined],
  ['/kimi', undefined, undefined],
  ['moonshot/', undefined, undefined],
  ['moonshot/ ', undefined, undefined],
])('%j names provider %s and model %s', (reference, providerId, modelId) => {
  const target = parsePrimaryModelRef(reference);
  expect([target?.providerId, target?.modelId]).toEqual([providerId, modelId]);
});

// A full reference is kept even if the catalogue lacks it, but "openai/gpt" moves to openai-codex,
// which lists that model. "constructor/x" makes sure that a name every object inherits isn't
// mistaken for a provider.
test.each([
  ['moonshot/kimi', 'qualified moonshot/kimi'],
  ['openai/gpt', 'qualified openai-codex/gpt'],
  ['openai/other', 'qualified openai/other'],
  ['constructor/x', 'qualified constructor/x'],
  ['kimi', 'qualified moonshot/kimi'],
  ['shared', 'ambiguous moonshot,custom_0'],
  ['nowhere', 'unresolved nowhere'],
  [' ', 'unresolved '],
])('%j is %s', (agentModel, expected) => {
  const result = resolveQualifiedAgentModelRef({ agentModel, availableProviders });
  const detail =
    result.status === 'qualified'
      ? result.primaryModel
      : result.status === 'ambiguous'
        ? result.providerIds
        : result.modelId;
  // A list of providers is joined with commas by the template, which gives "ambiguous
  // moonshot,custom_0".
  expect(`${result.status} ${detail}`).toBe(expected);
});

// The columns are the agent's model, the default and the current provider. For an ambiguous
// "shared" the default's provider custom_0 is used because it offers the model; with the default
// "openai/y" the current provider x is used instead. Without a current provider, "nowhere" still
// gets the default's provider.
test.each([
  ['', 'custom_0/shared', 'x', 'custom_0/shared'],
  ['', '', 'x', 'x/'],
  ['', '', '', ''],
  ['a/b', 'custom_0/shared', 'x', 'a/b'],
  ['shared', 'custom_0/y', 'x', 'custom_0/shared'],
  ['kimi', 'custom_0/y', 'x', 'moonshot/kimi'],
  ['shared', 'openai/y', 'x', 'x/shared'],
  ['nowhere', 'openai/y', '', 'openai/nowhere'],
  ['nowhere', '', '', 'nowhere'],
])('agent model %j, default %j, current provider %j: session uses %s', (agentModel, fallback, current, expected) => {
  const input = { agentModel, fallbackPrimaryModel: fallback, availableProviders, currentProviderId: current };
  expect(resolveManagedSessionModelTarget(input).primaryModel).toBe(expected);
});

// A server reference counts as server even when the catalogue doesn't list the model yet.
// "account" is doubtful because the server shares it with another provider, while "shared" is
// settled, as none of its providers is the server.
test.each([
  ['crubelai-server/new', 'server'],
  ['moonshot/kimi', 'non_server'],
  ['server-only', 'server'],
  ['account', 'ambiguous'],
  ['kimi', 'refresh_required'],
  ['shared', 'non_server'],
  ['nowhere', 'unresolved'],
  ['', 'unresolved'],
])('the run model %j is %s', (modelRef, status) => {
  // Makes "kimi" look like a server model that the list may not show yet. Without a provider it
  // therefore needs a refresh, but "moonshot/kimi" names its provider and doesn't.
  const isKnownServerModelCandidate = (id: string) => id === 'kimi';
  expect(resolveServerModelRefForRun({ modelRef, availableProviders, isKnownServerModelCandidate }).status).toBe(
    status,
  );
});

/**
 * Every optional setting is empty here or, like the avatar icon and the blank directory, has to be
 * treated as empty.
 */
const agent: AgentEntryInput = {
  id: 'ops',
  name: '',
  icon: 'agent-avatar-svg:pet',
  isDefault: false,
  enabled: true,
  model: '',
  skillIds: [],
  subagentAllowAgentIds: [],
  workingDirectory: ' ',
};

describe('agent entries', () => {
  test('hold only what the agent has', () => {
    // A blank id and the agent's own id don't count as subagents, so no such section may appear.
    const nothing = { ...agent, subagentAllowAgentIds: [' ', 'ops'] };
    expect(buildAgentEntry(nothing, 'd/m')).toEqual({ id: 'ops', model: { primary: 'd/m' } });
    const everything = {
      ...agent,
      isDefault: true,
      name: 'Ops',
      icon: '🔧',
      model: 'kimi',
      skillIds: ['s'],
      subagentAllowAgentIds: [' b ', 'b', 'a', 'ops'],
      workingDirectory: ' /w/x/.. ',
    };
    // Comparing the JSON text also fixes the order of the keys, which toEqual would ignore.
    expect(JSON.stringify(buildAgentEntry(everything, 'd/m', { availableProviders, workspace: '/ws' }))).toBe(
      JSON.stringify({
        id: 'ops',
        default: true,
        name: 'Ops',
        identity: { name: 'Ops', emoji: '🔧' },
        skills: ['s'],
        subagents: { allowAgents: ['ops', 'b', 'a'], requireAgentId: true },
        workspace: '/ws',
        cwd: path.resolve('/w'),
        model: { primary: 'moonshot/kimi' },
      }),
    );
  });

  test('leave out the default agent, disabled ones and ids that lead out of the state directory', () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    // The first three agents each have one reason to be left out; only the last may remain.
    const agents = [{ ...agent, id: 'main' }, { ...agent, id: 'off', enabled: false }, { ...agent, id: '../x' }, agent];
    const entries = buildManagedAgentEntries({ agents, fallbackPrimaryModel: 'd/m', stateDir: '/state' });
    expect(entries.map(entry => entry.workspace)).toEqual([path.join('/state', 'workspace-ops')]);
    // Only the unusable id is worth a warning. The main agent and the disabled one are left out
    // silently.
    expect(warn).toHaveBeenCalledOnce();
    warn.mockRestore();
  });
});

test('brings stored references up to date and leaves doubtful ones alone', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // Each agent stands for one case: a renamed provider, a bare id to complete, an ambiguous id, a
  // current reference, a blank one and an unknown one.
  const models = { a: 'github-copilot/gpt', b: 'kimi', c: 'shared', d: 'moonshot/kimi', e: ' ', f: 'nowhere' };
  const agents = Object.entries(models).map(([id, model]) => ({ id, model }));
  const updates: string[] = [];
  const updateAgent = (id: string, { model }: { model: string }) => void updates.push(`${id} ${model}`);
  // Without a default the same agents must stay untouched. The list of updates checked below would
  // also show any that were made here.
  expect(migrateAgentModelRefs({ defaultModelRef: '', availableProviders, agents, updateAgent })).toBe(0);
  expect(migrateAgentModelRefs({ defaultModelRef: 'd/m', availableProviders, agents, updateAgent })).toBe(2);
  expect(updates).toEqual(['a crubelai-copilot/gpt', 'b moonshot/kimi']);
  // Comparing all calls shows that the unknown model "nowhere" is passed over without a warning.
  expect(warn.mock.calls).toEqual([
    [
      '[Main] Skipped ambiguous agent model migration for "c" because "shared" matches multiple providers: moonshot, custom_0',
    ],
  ]);
  warn.mockRestore();
});
