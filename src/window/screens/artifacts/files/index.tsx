/*
 * Describes the tab with the session's files: its key, label, icon and the component that draws
 * it.
 */
import { ArtifactSpecialTab } from '@window/state/artifact';
import { Files } from 'lucide-react';
import type { SpecialTab } from '../specialTabs';
import { FileListTab } from './FileListTab';

export const fileListTab: SpecialTab = {
  key: ArtifactSpecialTab.FileList,
  label: 'artifactFiles',
  icon: <Files size={14} />,
  Content: FileListTab,
};
