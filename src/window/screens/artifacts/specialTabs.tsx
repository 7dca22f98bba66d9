import type { ArtifactSpecialTab } from '@window/state/artifact';
import type { TextKey } from '@window/texts';
import type { ComponentType, ReactNode } from 'react';
import { subagentTab } from '../subagents';
import { browserTab } from './browser';
import { fileListTab } from './files';

/** A tab of the panel that is not about one result. `ArtifactState` knows which of them are open. */
export interface SpecialTab {
  key: ArtifactSpecialTab;
  label: TextKey;
  icon: ReactNode;
  /** Stays mounted, hidden, while its tab is open. */
  Content: ComponentType<SpecialTabProps>;
  onClose?(): void;
  /** Where the user begins who has opened it from the menu. By default, or without an element, on the tab itself. */
  findStart?(): HTMLElement | null;
  /** The user's own browser does not offer it. */
  needsWindow?: boolean;
}

export interface SpecialTabProps {
  sessionId: string;
}

/** In the order in which the panel offers them. A new tab is a line here. */
export const SPECIAL_TABS: SpecialTab[] = [fileListTab, browserTab, subagentTab];
