import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createShell } from '@shell/index';
import { APP_NAME } from './app/constants';
import { start } from './app/start';

// The built program lies in dist/main.
const root = fileURLToPath(new URL('../..', import.meta.url));
const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));

await start(
  createShell({
    name: APP_NAME,
    version,
    root,
    windowRoot: join(root, 'dist/window'),
    bridgeScript: join(root, 'dist/bridge.js'),
  }),
);
