import type { CoworkSelectedTextSnippet } from '@shared/cowork/records';
import type { Artifact } from '@window/services/artifacts';

/** What every kind of preview is given. */
export interface PreviewProps {
  /**
   * What to show. Its file is read by the preview itself, first when it opens and again whenever `contentVersion`
   * changes; until then the last picture stays. `content` counts only where there is no file, or nothing newer.
   */
  artifact: Artifact;
  /** Lets text that is selected in a preview join the prompt. Without it, no preview offers that. */
  selectedTextContext?: SelectedTextContext;
}

export interface SelectedTextContext {
  /** Off while the task is steered from elsewhere. */
  enabled: boolean;
  /** Takes one excerpt, whole and of any length; whether it fits the draft is for the receiver to say. */
  onAddSelectedText(snippet: CoworkSelectedTextSnippet): void;
}
