/*
 * Checks the agent manager together with a store on a test database, so trimming, defaults and ids
 * are judged by what comes back. Manager and store are built anew for each test. The language
 * belongs to the whole program and is therefore set back to Chinese after each test.
 */
import { setLanguage } from '@main/ground/i18n';
import { isValidAgentId } from '@shared/cowork/agentId';
import { createTestDatabase } from '@support/database';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { CoworkStore } from '../store/coworkStore';
import { AgentManager, presetToCreateRequest } from './agentManager';

let manager: AgentManager;

beforeEach(() => {
  manager = new AgentManager(new CoworkStore(createTestDatabase()));
});
afterEach(() => setLanguage('zh'));

test('gives a new agent the default model unless it has its own', () => {
  // A model of one space counts as none and takes the default; both results lose their outer
  // spaces.
  const models = [' ', ' p/own '].map(model => manager.createAgent({ name: 'A', model }, ' p/default ').model);
  expect(models).toEqual(['p/default', 'p/own']);
  expect(manager.createAgent({ name: 'B', workingDirectory: ' /b ' }, '').workingDirectory).toBe('/b');
  expect(manager.updateAgent('b', { workingDirectory: ' /c ' })?.workingDirectory).toBe('/c');
  expect(manager.getDefaultAgent()?.id).toBe('main');
});

test('installs a preset once, in the language of the program', () => {
  const presets = manager.getAllPresetAgents();
  expect(presets.every(({ id }) => isValidAgentId(id))).toBe(true);
  setLanguage('en');
  const agent = manager.addPresetAgent('pet-care', 'p/m');
  expect(agent).toMatchObject({
    id: 'pet-care',
    name: 'Pet Care',
    source: 'preset',
    presetId: 'pet-care',
    model: 'p/m',
  });
  // The second call finds the installed agent and returns it, so the empty default does not
  // replace `p/m`.
  expect(manager.addPresetAgent('pet-care', '')).toEqual(agent);
  expect(manager.addPresetAgent('unknown', '')).toBeNull();
  expect(manager.getPresetAgents()).toEqual(presets.filter(({ id }) => id !== 'pet-care'));
  // English is still set here, so the emptied text falls back to the Chinese one.
  expect(presetToCreateRequest({ ...presets[0]!, descriptionEn: '' }).description).toBe(presets[0]!.description);
});
