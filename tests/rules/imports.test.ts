import fs from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';

/** What each room may import besides its own files. Packages are free unless a room names its own. */
const ROOMS: Record<string, { uses: string[]; packages?: RegExp }> = {
  // Rules and records that every process can load: no Node, no page, no state.
  shared: { uses: [], packages: /^yaml$/ },
  // Carries a program it knows nothing of, so that it can carry another, and another shell this one.
  shell: { uses: [] },
  // A program of its own: it and the main process meet over files and the gateway's protocol.
  runtime: { uses: ['shared'] },
  // Run by the agent, on their own, wherever its user keeps them.
  skills: { uses: [] },
  // A program of its own that lies alone in the user's data, so it is given its packages when it runs.
  computerUse: { uses: ['shared'], packages: /^(node:|zod$|@modelcontextprotocol\/)/ },
  // Reaches the desktop only through the `Shell` object it is handed.
  main: { uses: ['shared', 'shell/types.ts'] },
  // Runs in a page and reaches the main process only through the bridge object.
  window: { uses: ['shared'], packages: /^(?!node:)/ },
};

/** The files that join two rooms. */
const JOINTS: Record<string, string[]> = {
  'main/entry.ts': ['shell/index.ts', '../package.json'],
  'window/entry/bridgeScript.ts': ['shell/page/index.ts'],
};

/**
 * The domains of the main process, from the ground up. Each may import those above it, so there are no cycles. One
 * that needs something from below is handed it when it is built, and knows it by the interface in its `types.ts`.
 */
const DOMAINS = [
  'ground', // what every domain needs; each of its files stands alone
  'storage', // keeps what the others know
  'bridge', // takes the windows' requests and sends them events
  'accounts', // whose keys and sign-ins the providers use
  'sharing', // shows the user's files as pages, and publishes them for the account
  'browser', // shows other sites in the window, and keeps pictures of them
  'mcp', // servers whose tools the runtime is given
  'computerUse', // one of them, which uses the desktop
  'skills', // instructions that the runtime is given
  'kits', // skills that are installed together
  'plugins', // tools and skills that the runtime loads itself
  'providers', // models, addresses and keys for whoever calls a model
  'engine', // runs the agent runtime with what the four above provide
  'runtimeConfig', // writes the files that the engine's runtime reads
  'cowork', // sessions and agents, kept in step with the runtime's files
  'sync', // compares a session with what the runtime has written of it
  'turns', // runs a session's turns, and syncs the session after each
  'im', // starts turns for messages from outside
  'scheduledTasks', // starts turns at set times
  'desktop', // tells the user what the others do, outside the window
  'app', // builds all of them, so nobody can import it
];

// Nothing loads these modules, but as its imports they make `vitest --changed` run this test when one of them changes.
// That needs the variable: inside `Object.keys()` only the names would be left.
const modules = import.meta.glob(['/src/**/*.{ts,tsx}', '!**/*.test.*']);
const FILES = Object.keys(modules).map(file => file.slice('/src/'.length));
const KNOWN = new Set(FILES);

interface Import {
  specifier: string;
  isType: boolean;
}

const IMPORT =
  /^(?:import|export)\s+(type\s)?[^'"`;=]*?\bfrom\s*'([^']+)'|^import\s*'([^']+)'|(typeof\s+)?\bimport\(\s*'([^']+)'/gm;

function importsOf(code: string): Import[] {
  return [...code.matchAll(IMPORT)].map(([, type, from, bare, typeOf, late]) => ({
    specifier: from ?? bare ?? late!,
    isType: !!(type ?? typeOf),
  }));
}

/** Returns the imported file, relative to `src`; undefined for a package. */
function resolve(file: string, specifier: string): string | undefined {
  const [, room, rest] = specifier.match(/^@(shared|shell|runtime|main|window|support)\/(.+)$/) ?? [];
  if (!room && !specifier.startsWith('.')) return undefined;
  const target = room ? `${room}/${rest}` : path.posix.join(path.posix.dirname(file), specifier);
  return ['.ts', '.tsx', '/index.ts', '/index.tsx'].map(ending => target + ending).find(it => KNOWN.has(it)) ?? target;
}

/** Returns the rule that an import breaks. */
function findFault(file: string, { specifier, isType }: Import): string | undefined {
  const target = resolve(file, specifier);
  const [room = '', domain = ''] = file.split('/');
  const { uses, packages = /./ } = ROOMS[room]!;
  if (!target) return packages.test(specifier) ? undefined : `no such package in ${room}/`;
  if (!target.startsWith(`${room}/`)) {
    const isAllowed = [...uses, ...(JOINTS[file] ?? [])].some(it => target === it || target.startsWith(`${it}/`));
    return isAllowed ? undefined : `not to be used by ${room}/`;
  }
  if (room !== 'main' || file === 'main/entry.ts') return undefined;

  const [, neighbour = '', entrance = ''] = target.split('/');
  if (neighbour === domain) return undefined;
  const [own, other] = [DOMAINS.indexOf(domain), DOMAINS.indexOf(neighbour)];
  if (own < 0 || other < 0) return `${own < 0 ? domain : neighbour} is missing in DOMAINS`;
  if (isType && entrance === 'types.ts') return undefined;
  if (other > own) return `${neighbour} comes after ${domain}`;
  const isEntrance = neighbour === 'ground' || entrance === 'index.ts' || entrance === 'types.ts';
  return isEntrance ? undefined : `${neighbour} is entered through its index.ts`;
}

test('every import keeps to the rooms, the order of the domains and their entrances', () => {
  const faults = FILES.flatMap(file =>
    importsOf(fs.readFileSync(`src/${file}`, 'utf8')).flatMap(found => {
      const fault = findFault(file, found);
      return fault ? `src/${file} imports ${found.specifier}: ${fault}` : [];
    }),
  );
  expect(faults).toEqual([]);
});

test.each([
  ['window/state/a.ts', "import { start } from '../../main/app/start';", 'not to be used by window/'],
  ['window/state/a.ts', "export * from '@main/bridge';", 'not to be used by window/'],
  ['window/state/a.ts', "import fs from 'node:fs';", 'no such package in window/'],
  ['shared/a.ts', "import { useState } from 'react';", 'no such package in shared/'],
  ['runtime/a.ts', "const log = await import('../main/app/log/logger');", 'not to be used by runtime/'],
  ['main/engine/a.ts', "import type {\n  Window,\n} from '../../shell/window/window';", 'not to be used by main/'],
  ['main/engine/a.ts', "import { CoworkStore } from '../cowork';", 'cowork comes after engine'],
  ['main/engine/a.ts', "import type { CoworkStore } from '../cowork';", 'cowork comes after engine'],
  ['main/engine/a.ts', "import { t } from '@main/app/texts';", 'app comes after engine'],
  [
    'main/turns/a.ts',
    "let store: import('../cowork/store/coworkStore').CoworkStore;",
    'cowork is entered through its index.ts',
  ],
  ['main/newcomer/a.ts', "import { t } from '@main/ground/i18n';", 'newcomer is missing in DOMAINS'],
  ['main/cowork/a.ts', "import type { Im } from '@main/im/types';", undefined],
  ['main/cowork/a.ts', "import '../ground/i18n';", undefined],
])('%s: %s', (file, code, fault) => {
  expect(importsOf(code).map(found => findFault(file, found))).toEqual([fault]);
});
