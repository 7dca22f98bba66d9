/*
 * Takes one outdated index through the whole migration: without a tool, with a tool that does
 * nothing, with one that fails, and with the real runtime. The steps share one state directory,
 * and the index stays outdated until the real runtime has rebuilt it, so their order matters. The
 * last steps need a runtime below the working directory.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';
import { migrateAllFtsOnlyMemoryIndexes } from './memoryIndexes';

test('the runtime rebuilds an index that was made with embeddings, and a failure to do so is noticed', async () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  const stateDir = fs.mkdtempSync(path.join(os.tmpdir(), 'memory-'));
  onTestFinished(() => fs.rmSync(stateDir, { recursive: true }));
  const configPath = path.join(stateDir, 'openclaw.json');
  // Has both marks of a search without embeddings, the provider `none` and vectors switched off.
  // Without either the migration would be skipped.
  const memorySearch = { provider: 'none', store: { vector: { enabled: false }, fts: { tokenizer: 'trigram' } } };
  const workspace = path.join(stateDir, 'workspace');
  // The secrets in the configuration are only known to the gateway.
  const gateway = { auth: { token: '${OPENCLAW_GATEWAY_TOKEN}' } };
  fs.writeFileSync(configPath, JSON.stringify({ gateway, agents: { defaults: { memorySearch, workspace } } }));
  fs.mkdirSync(path.join(stateDir, 'memory'));
  const db = new Database(path.join(stateDir, 'memory/main.sqlite'));
  // The metadata names a provider of embeddings, which contradicts the configuration above and
  // makes the index outdated.
  db.exec(`CREATE TABLE meta (key TEXT, value TEXT);
    INSERT INTO meta VALUES ('memory_index_meta_v1', '{"model":"m","provider":"openai"}')`);
  db.close();

  // Passes on nothing but `PATH`, so the variable for the gateway's token isn't set when the tool
  // reads the configuration.
  const migrate = (runtimeRoot: string) =>
    migrateAllFtsOnlyMemoryIndexes({ stateDir, runtimeRoot, configPath, env: { PATH: process.env.PATH! } });
  // The state directory has no tool in it yet, so the need is found but can't be met.
  expect(await migrate(stateDir)).toEqual({ status: 'skipped', reason: 'missing-openclaw-cli' });
  const tool = path.join(stateDir, 'openclaw.mjs');
  // An empty script exits with 0 and leaves the index as it was. Only the check after the run
  // notices this, hence a failure with code 0.
  fs.writeFileSync(tool, '');
  const unverified = 'post-reindex verification failed for agents ["main"]';
  expect(await migrate(stateDir)).toEqual({ status: 'failed', code: 0, error: unverified });
  // `console.error` adds a line feed to the 5000 letters. The expected tail has 3999 letters and
  // that line feed, the last 4000 characters.
  fs.writeFileSync(tool, 'console.error("x".repeat(5000)); process.exit(3)');
  expect(await migrate(stateDir)).toEqual({ status: 'failed', code: 3 });
  expect(vi.mocked(console.warn).mock.lastCall).toEqual([
    '[OpenClaw] FTS-only memory index migration failed with exit code 3.',
    `\nstderr tail:\n${'x'.repeat(3999)}\n`,
  ]);

  const runtimeRoot = path.resolve('vendor/openclaw-runtime/current');
  // The reason is the one found before the run and tells why the index was rebuilt.
  expect(await migrate(runtimeRoot)).toEqual({
    status: 'migrated',
    code: 0,
    reason: 'main: index meta is {"model":"m","provider":"openai"}, expected fts-only/trigram',
  });
  // The rebuilt index now has the expected metadata, so a second run does nothing.
  expect(await migrate(runtimeRoot)).toEqual({ status: 'skipped', reason: 'index-meta-current' });
});
