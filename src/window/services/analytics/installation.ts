import { isRecord } from '@shared/json';
import { isInBrowser } from '../capabilities';
import { localStore } from '../localStore';
import { writeReporterLog } from './log';

/** The main process reads the same key. */
const INSTALLATION_UUID_KEY = 'installation_uuid';

export const getWindowAppVersion = askOnce('app version', () => window.desktopBridge.appInfo.getVersion());

export const getInstallationIdForAnalytics = askOnce('installation uuid', async () => {
  if (isInBrowser()) return undefined; // it can't read or store the id, and would report a new installation each time
  const stored = await localStore.getItem<string>(INSTALLATION_UUID_KEY);
  if (stored) return stored;
  const id = crypto.randomUUID();
  await localStore.setItem(INSTALLATION_UUID_KEY, id).catch(() => {}); // localStore logs it; the id then lasts as long as the window
  return id;
});

/** Where the installation came from. */
export const getWindowKeyfromAttribution = askOnce('keyfrom attribution', async () => {
  if (isInBrowser()) return undefined;
  const attribution = await window.desktopBridge.appInfo.getKeyfromAttribution();
  if (!isRecord(attribution)) throw new Error('There is no attribution.');
  const { firstKeyfrom = '', latestKeyfrom = '' } = attribution;
  return { firstKeyfrom, latestKeyfrom };
});

/** Keeps the answer for the life of the window. After a failure the next event asks again. */
function askOnce<Answer>(what: string, ask: () => Promise<Answer>): () => Promise<Answer | undefined> {
  let answer: Promise<Answer | undefined> | undefined;
  return () => {
    answer ??= ask().catch(error => {
      answer = undefined;
      writeReporterLog('warn', `failed to load ${what} for analytics`, error);
      return undefined;
    });
    return answer;
  };
}
