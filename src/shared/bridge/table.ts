import { api, auth, codingPlan, githubCopilot, openaiCodexOAuth, xaiOAuth } from '../accounts/bridge';
import {
  appInfo,
  autoLaunch,
  clipboard,
  dataMigration,
  dialog,
  enterprise,
  log,
  networkStatus,
  permissions,
  preventSleep,
  rawEvents,
  shell,
  store,
  theme,
  webConsole,
  windowFrame,
} from '../app/bridge';
import type { WebConsoleCapabilities } from '../app/webConsole';
import { artifact, webView } from '../artifacts/bridge';
import { agents, asr, cowork, media, runtimeSession } from '../cowork/bridge';
import { dingtalk, feishu, im } from '../im/bridge';
import { kits } from '../kits/bridge';
import { mcp } from '../mcp/bridge';
import { browser, engine, sessionPolicy } from '../openclawEngine/bridge';
import { plugins } from '../plugins/bridge';
import { scheduledTasks } from '../scheduledTasks/bridge';
import { htmlShare, localWebServices, shareDeployment, sites } from '../sharing/bridge';
import { skills } from '../skills/bridge';
import { skin } from '../skins/bridge';
import { appUpdate } from '../updates/bridge';
import type { BridgeOf } from './define';

/**
 * Every way in which the window reaches the main process. The window's types, its desktop transport and the list of
 * what a browser page may call are all made from this one table.
 */
export const bridgeTable = {
  agents,
  api,
  appInfo,
  appUpdate,
  artifact,
  asr,
  auth,
  autoLaunch,
  clipboard,
  codingPlan,
  cowork,
  dialog,
  dingtalk,
  enterprise,
  feishu,
  githubCopilot,
  htmlShare,
  im,
  kits,
  localWebServices,
  log,
  mcp,
  media,
  networkStatus,
  openaiCodexOAuth,
  openclaw: { engine, browser, session: runtimeSession, sessionPolicy, dataMigration },
  permissions,
  plugins,
  preventSleep,
  rawEvents,
  scheduledTasks,
  shareDeployment,
  shell,
  sites,
  skills,
  skin,
  store,
  theme,
  webConsole,
  webView,
  window: windowFrame,
  xaiOAuth,
};

type Members = BridgeOf<typeof bridgeTable>;

export interface DesktopBridge extends Omit<Members, 'dialog'> {
  readonly dialog: Members['dialog'] & {
    /**
     * Returns the path of a file that the user picked or dropped, or an empty text when it is not on the disk. Absent
     * in a browser.
     */
    readonly getPathForFile?: (file: File) => Promise<string>;
  };
  /** The system's platform name; "web" in a browser. */
  readonly platform: string;
  readonly arch: string;
  /** Whether the window draws its own title bar. */
  readonly frameless: boolean;
  /** What a browser page may do; absent in the desktop window. */
  readonly capabilities?: WebConsoleCapabilities;
}
