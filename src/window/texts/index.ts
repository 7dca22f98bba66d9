/*
 * Merges the tables of the families into one flat object when the module loads, and derives from
 * it the type of the valid keys. A text added to a family's table is thereby known under its key
 * without a change here; a new family needs an import and a spread. Keys must be unique across the
 * families: where two tables share one, the later spread wins and the compiler does not complain.
 * If `settingsTexts` had an `add`, it would replace the one of `composerTexts`.
 */
import { coworkErrorTexts } from '@shared/cowork/errors/texts';
import { accountTexts } from './account';
import { agentTexts } from './agents';
import { appearanceTexts } from './appearance';
import { artifactTexts } from './artifacts';
import { browserTexts } from './browser';
import { codingPlanTexts } from './codingPlan';
import { commonTexts } from './common';
import { composerTexts } from './composer';
import { contextTexts } from './context';
import { controlTexts } from './controls';
import { conversationTexts } from './conversation';
import { coworkServiceTexts } from './coworkService';
import { emailTexts } from './email';
import { engineTexts } from './engine';
import { frameTexts } from './frame';
import { goalTexts } from './goals';
import { imTexts } from './im';
import { kitTexts } from './kits';
import { mcpTexts } from './mcp';
import { memoryTexts } from './memory';
import { modelTexts } from './models';
import { pluginTexts } from './plugins';
import { previewTexts } from './previews';
import { requestTexts } from './requests';
import { scheduledTaskTexts } from './scheduledTasks';
import { settingsTexts } from './settings';
import { shortcutTexts } from './shortcuts';
import { sidebarTexts } from './sidebar';
import { sideChatTexts } from './sideChat';
import { signInTexts } from './signIn';
import { skillFindingTexts } from './skillFindings';
import { skillTexts } from './skills';
import { startUpTexts } from './startUp';
import { takingAlongTexts } from './takingAlong';
import { textTexts } from './text';
import { webConsoleTexts } from './webConsole';
import { welcomeTexts } from './welcome';

/** Every text of the window: key to `[chinese, english]`. Each family of screens has a table of its own. */
const tables = {
  ...accountTexts,
  ...agentTexts,
  ...browserTexts,
  ...codingPlanTexts,
  ...commonTexts,
  ...startUpTexts,
  ...textTexts,
  ...appearanceTexts,
  ...artifactTexts,
  ...composerTexts,
  ...controlTexts,
  ...contextTexts,
  ...conversationTexts,
  ...coworkErrorTexts,
  ...coworkServiceTexts,
  ...emailTexts,
  ...engineTexts,
  ...frameTexts,
  ...imTexts,
  ...kitTexts,
  ...mcpTexts,
  ...memoryTexts,
  ...goalTexts,
  ...modelTexts,
  ...pluginTexts,
  ...previewTexts,
  ...requestTexts,
  ...scheduledTaskTexts,
  ...settingsTexts,
  ...shortcutTexts,
  ...sideChatTexts,
  ...sidebarTexts,
  ...skillTexts,
  ...signInTexts,
  ...skillFindingTexts,
  ...takingAlongTexts,
  ...webConsoleTexts,
  ...welcomeTexts,
};

/**
 * The union of the keys of all merged tables, so a misspelt or removed key fails to compile where
 * this type is asked for.
 */
export type TextKey = keyof typeof tables;
/**
 * The same object as `tables`, seen through one uniform type: index 0 is Chinese, index 1 English.
 * `readonly` binds the compiler only; nothing is frozen at run time.
 */
export const texts: Record<TextKey, readonly [chinese: string, english: string]> = tables;
