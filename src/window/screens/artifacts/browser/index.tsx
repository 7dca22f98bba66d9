/*
 * Describes the browser tab to the artifact panel: BrowserTab draws its content, and clearBrowser
 * gives up pages and previews when the tab is closed.
 */
import { ArtifactSpecialTab } from '@window/state/artifact';
import { Globe } from 'lucide-react';
import type { SpecialTab } from '../specialTabs';
import { BrowserTab } from './BrowserTab';
import { clearBrowser } from './open';

export const browserTab: SpecialTab = {
  key: ArtifactSpecialTab.Browser,
  label: 'artifactBrowser',
  icon: <Globe size={14} />,
  Content: BrowserTab,
  onClose: clearBrowser,
  findStart: () => document.querySelector('[data-artifact-panel] [data-empty-address]'),
  needsWindow: true,
};
