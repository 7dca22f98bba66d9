import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { MarketplaceKit } from '@shared/kits/records';
import { expect, onTestFinished, test, vi } from 'vitest';
import { addBuiltInKits, fetchKitStore } from './kitCatalogue';
import { collectSkillDirs, normalizeKitSkillMetadataList } from './kitSkills';

const builtIn: MarketplaceKit[] = [{ id: 'own', version: '2' }];

test('a built-in kit replaces one of the store, in the form that the answer has', () => {
  const kits = [{ id: 'own' }, { id: 'other', extra: 1 }, 'odd'];
  const merged = { kits: [{ id: 'other', extra: 1 }, 'odd', ...builtIn], more: 1 };
  const asObject = JSON.stringify({ code: 0, data: { value: { kits, more: 1 } } });
  expect(JSON.parse(addBuiltInKits(asObject, builtIn))).toEqual({ code: 0, data: { value: merged } });
  const asText = JSON.stringify({ data: { value: JSON.stringify({ kits, more: 1 }) } });
  expect(JSON.parse(JSON.parse(addBuiltInKits(asText, builtIn)).data.value)).toEqual(merged);
  expect(addBuiltInKits('{"data": {}}', builtIn)).toBe('{"data": {}}');
});

test.each([
  ['a web page', () => new Response('<html>'), 'JSON'],
  ['a refusal', () => new Response('', { status: 503 }), 'HTTP 503'],
  ['nobody', () => Promise.reject(new Error('offline')), 'offline'],
])('if the store answers with %s, the built-in kits remain', async (_who, answer, warning) => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const found = await fetchKitStore(async () => answer(), 'https://store.example/', builtIn);
  expect(found.warning).toContain(warning);
  expect(JSON.parse(found.data).data.value.kits).toEqual(builtIn);
});

test.each([
  [['SKILL.md'], ['.']],
  [['top/SKILL.md'], ['top']],
  [
    ['top/skills/b/SKILL.md', 'top/skills/a/SKILL.md', 'top/c/SKILL.md'],
    ['top/skills/a', 'top/skills/b'],
  ],
  [
    ['a/SKILL.md', 'b/SKILL.md', 'c/README.md'],
    ['a', 'b'],
  ],
  [['README.md'], []],
])('in %j the skills are %j', (files, found) => {
  const root = fs.mkdtempSync(path.join(os.tmpdir(), 'kit-'));
  onTestFinished(() => fs.rmSync(root, { recursive: true }));
  for (const file of files) {
    fs.mkdirSync(path.dirname(path.join(root, file)), { recursive: true });
    fs.writeFileSync(path.join(root, file), '');
  }
  expect(collectSkillDirs(root)).toEqual(found.map(name => path.join(root, name)));
});

test('names from the catalogue are taken only where they are texts', () => {
  const list = [{ id: ' a ', name: { en: 'A ' }, description: ' ' }, { id: 5 }, null, { id: 'b', name: ['x'] }];
  expect([...normalizeKitSkillMetadataList(list).values()]).toEqual([
    { id: 'a', name: { en: 'A', zh: 'A' } },
    { id: 'b' },
  ]);
  expect(normalizeKitSkillMetadataList('none').size).toBe(0);
});
