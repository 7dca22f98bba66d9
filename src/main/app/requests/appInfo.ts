import type { Shell } from '@shell/types';
import type { MainBridge } from '../../bridge';

const LEVELS = ['error', 'warn', 'info', 'debug'] as const;

export function registerAppRequests({ registerHandler }: MainBridge, { app }: Shell) {
  registerHandler('app:getVersion', () => app.version);
  registerHandler('app:getSystemLocale', () => app.locale);
  registerHandler('app:relaunch', () => {
    app.relaunch();
    app.quit();
  });
  registerHandler('log:fromRenderer', (_event, level, tag, message) => {
    const known = LEVELS.find(name => name === level) ?? 'info';
    console[known](`[${tag}] ${message}`);
  });
  registerHandler('networkStatus:send', (_event, status) => console.log(`[Network] The window is ${status}.`));
}
