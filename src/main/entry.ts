import path from 'node:path';
import { APP_ID, APP_NAME } from '@main/ground/constants';
import { getLanguage } from '@main/ground/i18n';
import { createShell } from '@shell/index';
import { version } from '../../package.json';
import { start } from './app/start';

const built = path.dirname(import.meta.dirname);
const windowRoot = path.join(built, 'window');

const shell = createShell({
  id: APP_ID,
  name: APP_NAME,
  version,
  root: path.dirname(built),
  windowRoot,
  bridgeScript: path.join(built, 'bridge.js'),
  frameScript: path.join(built, 'frame.js'),
  proxyFileScript: path.join(built, 'proxyFile.cjs'),
  language: getLanguage,
});
await start(shell, windowRoot);
