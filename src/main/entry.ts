import path from 'node:path';
import { createShell } from '@shell/index';
import { version } from '../../package.json';
import { APP_NAME } from './app/constants';
import { getLanguage } from './app/i18n';
import { start } from './app/start';

const built = path.dirname(import.meta.dirname);
const windowRoot = path.join(built, 'window');

const shell = createShell({
  name: APP_NAME,
  version,
  root: path.dirname(built),
  windowRoot,
  bridgeScript: path.join(built, 'bridge.js'),
  language: getLanguage,
});
await start(shell, windowRoot);
