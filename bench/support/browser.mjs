/*
 * Takes the browser from `CHROME_PATH`, else the first installed Chrome found.
 */
import { Launcher } from 'chrome-launcher';

export function findBrowser() {
  return process.env.CHROME_PATH ?? Launcher.getInstallations()[0];
}
