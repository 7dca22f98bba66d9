/*
 * Checks how pairs of old and new settings are turned into an impact and its reasons. The tables
 * flatten each decision to one string, so a row pins the impact, the reasons and their order
 * together. The single tests cover merging, removing reasons and plugin actions.
 */
import { expect, test } from 'vitest';
import {
  classifyAppConfigChange,
  classifyCoworkConfigChange,
  classifyImOpenClawConfigChange,
  classifyPluginConfigChange,
  removeImpactDecisionReasons,
} from './configImpact';

const provider = (id: string, fields: object) => ({ providers: { [id]: fields } });

// Key order must not count, but the order of models must, as an array's order is part of its
// value. A new provider with a key gives two reasons, since both its secret and its entry are new.
test.each([
  ['no records', null, 'text', 'none '],
  [
    'the order of keys',
    { providers: { a: { x: 1, y: 2 }, b: {} } },
    { providers: { b: {}, a: { y: 2, x: 1 } } },
    'none ',
  ],
  [
    'the order of models',
    provider('a', { models: [1, 2] }),
    provider('a', { models: [2, 1] }),
    'sync app.providers.config',
  ],
  ['a blank key', provider('a', { apiKey: '' }), provider('a', { apiKey: '  ' }), 'none '],
  ['a new key', provider('a', {}), provider('a', { apiKey: 'k' }), 'restart app.providers.secret'],
  [
    'a Copilot token',
    provider('github-copilot', { apiKey: 'a' }),
    provider('github-copilot', { apiKey: 'b' }),
    'none ',
  ],
  [
    'a new provider with a key',
    {},
    provider('a', { apiKey: 'k' }),
    'restart app.providers.secret,app.providers.config',
  ],
  ['null in place of nothing', provider('a', {}), provider('a', { x: null }), 'sync app.providers.config'],
  ['proxy and model', {}, { useSystemProxy: true, model: {} }, 'restart app.useSystemProxy,app.model'],
  ['a proxy switch that stays off', {}, { useSystemProxy: false }, 'none '],
])('%s', (_, previous, next, expected) => {
  const { impact, reasons } = classifyAppConfigChange(previous, next);
  // The array turns into text joined by commas, so no reasons leaves 'none ' with its trailing
  // space.
  expect(`${impact} ${reasons}`).toBe(expected);
});

test('gives one reason for many changed fields', () => {
  // Both embedding fields fall under one reason, and memoryEnabled is in neither field list, so it
  // adds none.
  const next = { embeddingModel: 'm', embeddingEnabled: true, dreamingModel: 'd', memoryEnabled: false };
  expect(classifyCoworkConfigChange({}, next)).toEqual({
    impact: 'restart',
    reasons: ['cowork.openclaw', 'cowork.dreaming'],
  });
});

test.each([
  [null, 'a', false, 'none '],
  ['a', 'a', false, 'none '],
  ['a', 'b', false, 'restart im.config'],
  ['a', 'a', true, 'restart im.forceRestart'],
])('IM settings from %s to %s, forced %s: %s', (previous, next, forceRestart, expected) => {
  const { impact, reasons } = classifyImOpenClawConfigChange(previous, next, { forceRestart });
  expect(`${impact} ${reasons}`).toBe(expected);
});

test('weighs the remaining reasons anew', () => {
  const decision = classifyAppConfigChange({}, { useSystemProxy: true, model: {} });
  expect(removeImpactDecisionReasons(decision, ['app.useSystemProxy'])).toEqual({
    impact: 'sync',
    reasons: ['app.model'],
  });
  // toBe asks for the same object, not merely an equal one.
  expect(removeImpactDecisionReasons(decision, ['mcp.config'])).toBe(decision);
  expect(classifyPluginConfigChange('toggle')).toEqual({ impact: 'restart', reasons: ['plugin.toggle'] });
});
