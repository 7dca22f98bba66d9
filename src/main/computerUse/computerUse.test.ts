import { createHash } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { resolveComputerUseMcpServer } from './desktopServer';
import { getComputerUseRuntimeRoot, inspectComputerUseRuntime } from './inspectRuntime';
import { installComputerUseRuntime, uninstallComputerUseRuntime } from './installRuntime';
import { ensureComputerUseLogDir, getRecentComputerUseLogEntries } from './logs';
import type { ComputerUsePlace } from './machine';

const MANIFEST = {
  id: 'computer-use',
  version: '1.0.7',
  platform: 'win32',
  arch: 'x64',
  runtimePackageRoot: 'package',
  helper: 'bin\\helper.exe',
  clientModule: 'package/client.mjs',
};

async function archive(manifest: object, top = ''): Promise<Buffer> {
  const zip = new ZipFile();
  zip.addBuffer(Buffer.from(`\uFEFF${JSON.stringify(manifest)}`), `${top}runtime.json`);
  for (const name of ['bin/helper.exe', 'package/client.mjs']) zip.addBuffer(Buffer.from(''), top + name);
  zip.end();
  return buffer(zip.outputStream);
}

let place: ComputerUsePlace;
const fetch = vi.fn();
const offer = (bytes: Buffer) => {
  fetch.mockImplementation(async () => new Response(new Uint8Array(bytes)));
  place.archive.sha256 = createHash('sha256').update(bytes).digest('hex');
};
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const userData = fs.mkdtempSync(path.join(os.tmpdir(), 'computer-use-'));
  const source = { url: 'https://download.example/runtime.zip', sha256: '' };
  place = { platform: 'win32', arch: 'x64', userData, archive: source, fetch: fetch.mockReset() };
});
afterEach(() => fs.rmSync(place.userData, { recursive: true }));

test('the desktop runtime is downloaded once, and gives the agent runtime a server', async () => {
  offer(await archive(MANIFEST));
  const program = path.join(place.userData, 'program.mjs');
  fs.writeFileSync(program, 'the server');
  const options = { askUserCallbackUrl: 'http://127.0.0.1/askuser', bridgeSecret: 's', nodePath: 'node', program };
  expect(resolveComputerUseMcpServer(place, options)).toBeNull();

  const root = getComputerUseRuntimeRoot(place);
  expect(await installComputerUseRuntime(place)).toMatchObject({ success: true, paths: { rootDir: root } });
  expect(await installComputerUseRuntime(place)).toMatchObject({ success: true });
  expect(fetch).toHaveBeenCalledTimes(1);

  const server = resolveComputerUseMcpServer(place, options)!;
  expect(server).toMatchObject({ name: 'computer-use', transportType: 'stdio', command: 'node' });
  const { args, env } = server as { args: string[]; env: Record<string, string> };
  expect(fs.readFileSync(args[0]!, 'utf8')).toBe('the server');
  expect(env.CRUBEL_COMPUTER_USE_EXE).toBe(path.join(root, 'bin/helper.exe'));
  expect(env.CRUBEL_COMPUTER_USE_MCP_SDK_ROOT).toMatch(/@modelcontextprotocol[\\/]sdk$/);
  expect(fs.existsSync(path.join(env.CRUBEL_COMPUTER_USE_HOME!, 'computer-use/config.json'))).toBe(true);
  expect(resolveComputerUseMcpServer(place, { ...options, askUserCallbackUrl: null })).toBeNull();

  await uninstallComputerUseRuntime(place);
  expect(inspectComputerUseRuntime(place).status).toBe('not_installed');
});

test.each([
  ['another digest', () => archive(MANIFEST), 'checksum', true],
  ['a deeper manifest', () => archive(MANIFEST, 'top/'), 'runtime.json, runtime.json:runtimePackageRoot'],
  ['another version', () => archive({ ...MANIFEST, version: '2' }), 'archive is invalid: runtime.json'],
  ['a helper outside', () => archive({ ...MANIFEST, helper: '../helper.exe' }), 'runtime.json:helper'],
  ['a missing helper', () => archive({ ...MANIFEST, helper: 'helper.exe' }), 'helper.exe'],
])('an archive with %s is refused', async (_what, make, reason, isForged = false) => {
  offer(await make());
  if (isForged) place.archive.sha256 = '0'.repeat(64);
  const result = await installComputerUseRuntime(place);
  expect(result).toMatchObject({ success: false, error: expect.stringContaining(reason) });
  expect(inspectComputerUseRuntime(place).status).toBe('not_installed');
});

test('other machines are left alone', async () => {
  for (const machine of [{ platform: 'linux' }, { arch: 'arm64' }]) {
    expect(await installComputerUseRuntime({ ...place, ...machine })).toMatchObject({ success: false });
  }
  expect(fs.readdirSync(place.userData)).toEqual([]);
  expect(fetch).not.toHaveBeenCalled();
});

test('the export takes the logs of a week', () => {
  const directory = ensureComputerUseLogDir(place);
  const write = (name: string, daysAgo: number) => {
    const file = path.join(directory, name);
    fs.writeFileSync(file, '');
    fs.utimesSync(file, new Date(), new Date(Date.now() - daysAgo * 86_400_000));
  };
  write('computer-use-js-2026-01-02.log', 1);
  write('computer-use-helper-2026-01-02.log', 6);
  write('computer-use-js-2025-12-01.log', 8);
  write('Computer-Use-js-2026-01-02.log', 1);
  const names = getRecentComputerUseLogEntries(place).map(({ archiveName }) => archiveName);
  expect(names).toEqual(['computer-use-helper-2026-01-02.log', 'computer-use-js-2026-01-02.log']);
});
