import { createShell } from '@shell/index';
import { start } from './app/start';

await start(createShell());
