/*
 * Tests the lookup of output limits against a small runtime built in a temporary directory. The
 * extensions are written first and the catalogue is asked afterwards, because it reads them at the
 * first lookup and then keeps the result.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { OpenClawModelCatalog } from './modelCatalog';

// A "#" in a path must not cut it off where it becomes an address.
const root = fs.mkdtempSync(path.join(os.tmpdir(), 'catalog #1 '));
afterAll(() => fs.rmSync(root, { recursive: true }));

/**
 * The package.json makes Node load the ".js" catalogue as an ES module, which its `export` needs.
 */
function addExtension(name: string, manifest: object, catalog?: string) {
  const directory = path.join(root, 'dist/extensions', name);
  fs.mkdirSync(directory, { recursive: true });
  fs.writeFileSync(path.join(directory, 'package.json'), '{"type":"module"}');
  fs.writeFileSync(path.join(directory, 'openclaw.plugin.json'), JSON.stringify(manifest));
  if (catalog) fs.writeFileSync(path.join(directory, 'provider-catalog.js'), catalog);
}

// The capital letter in "Anthropic" tests that names are normalised, and the limit 0 that unusable
// values are skipped.
addExtension('anthropic', {
  modelCatalog: {
    providers: {
      Anthropic: {
        models: [
          { id: 'claude-new-5-1', maxTokens: 1000 },
          { id: 'none', maxTokens: 0 },
        ],
      },
    },
    aliases: { claude: { provider: 'anthropic' } },
  },
  modelIdNormalization: { providers: { anthropic: { aliases: { newest: 'claude-new-5-1' } } } },
});
// One builder throws; the result of the other must still arrive.
addExtension(
  'minimax',
  { providers: ['minimax', 'minimax-portal'] },
  `export const buildMinimaxPortalProvider = () => ({ models: [{ id: 'big', maxTokens: 2000 }] });
   export const buildMinimaxProvider = () => { throw new Error('no'); };`,
);
addExtension('broken', {}, 'this is no program');

const catalog = new OpenClawModelCatalog(() => root);

// "claude-new-5.1" is found with a dash for the dot, "CLAUDE" through an alias, and the 64,000 and
// 131,072 come from the built-in table.
test.each([
  ['anthropic', 'claude-new-5.1', 1000],
  ['CLAUDE', 'vendor/claude-new-5-1', 1000],
  ['anthropic', 'newest', 1000],
  ['anthropic', 'none', undefined],
  ['minimax-portal', 'big', 2000],
  ['minimax', 'big', undefined],
  ['anthropic', 'Claude-Sonnet-4.6', 64_000],
  ['minimax-cn', 'MiniMax-M2.7', 131_072],
  ['custom_0', 'claude-sonnet-4-6', undefined],
])('the output limit of %s/%s is %s', (provider, model, limit) =>
  expect(catalog.resolveOpenClawCatalogModelMaxTokens(provider, model)).toBe(limit),
);

test('answers without a runtime too', () => {
  const builtIn = new OpenClawModelCatalog(() => null);
  expect(builtIn.resolveOpenClawCatalogModelMaxTokens('anthropic', 'claude-sonnet-4-6')).toBe(64_000);
});
