/*
 * Describes the helpers' tab to the panel of special tabs: its key, title, icon and content.
 */
import { ArtifactSpecialTab } from '@window/state/artifact';
import { store } from '@window/state/store';
import { subagentSlice } from '@window/state/subagentSlice';
import { Users } from 'lucide-react';
import type { SpecialTab } from '../artifacts/specialTabs';
import { SubagentTab } from './SubagentTab';

export const subagentTab: SpecialTab = {
  key: ArtifactSpecialTab.Subagents,
  label: 'subagentPanelTitle',
  icon: <Users size={14} />,
  Content: SubagentTab,
  // The selection lives in the store and would survive the closing, so it is cleared to let the
  // tab open on the list next time.
  onClose: () => store.dispatch(subagentSlice.actions.selectRun(null)),
};
