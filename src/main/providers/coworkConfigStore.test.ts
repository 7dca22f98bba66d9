import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createProtector } from '../storage/protector';
import { CoworkConfigStore } from './coworkConfigStore';

let userData: string;
let file: string;
let store: CoworkConfigStore;

beforeEach(() => {
  const root = fs.mkdtempSync(path.join(os.tmpdir(), 'api-config-'));
  userData = path.join(root, 'not', 'there', 'yet');
  file = path.join(userData, 'api-config.json');
  store = new CoworkConfigStore(userData, createProtector(new Uint8Array(32).fill(1)));
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => fs.rmSync(path.join(userData, '../../..'), { recursive: true }));

const config = { apiKey: 'sk-secret', baseURL: 'https://api.example.com', model: 'm' };

test('keeps the key unreadable, for its owner alone', () => {
  store.saveCoworkApiConfig({ ...config, apiKey: ' sk-secret ', apiType: 'something' });
  expect(fs.readFileSync(file, 'utf8')).not.toContain('sk-secret');
  expect(fs.statSync(file).mode & 0o777).toBe(0o600);
  expect(store.loadCoworkApiConfig()).toEqual({ ...config, apiType: 'anthropic' });
  store.deleteCoworkApiConfig();
  expect(store.loadCoworkApiConfig()).toBeNull();
});

test('refuses half a configuration and leaves the file', () => {
  store.saveCoworkApiConfig(config);
  expect(() => store.saveCoworkApiConfig({ ...config, model: '' })).toThrow(
    'Invalid config: apiKey, baseURL, and model are required',
  );
  expect(store.loadCoworkApiConfig()).toMatchObject(config);
});

test.each([
  ['of an earlier version, with the key in plain', { ...config, apiType: 'openai' }, { ...config, apiType: 'openai' }],
  ['without a model', { ...config, model: '' }, null],
  ['that is damaged', '{', null],
])('reads a file %s', (_, content, expected) => {
  fs.mkdirSync(userData, { recursive: true });
  fs.writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
  expect(store.loadCoworkApiConfig()).toEqual(expected);
});
