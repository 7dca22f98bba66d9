import { MIN_PANEL_WIDTH } from '@window/state/artifact';

/** The conversation keeps at least this much. Where it can't, the panel lies over it. */
const MIN_CONVERSATION_WIDTH = 420;

export interface PanelPlace {
  width: number;
  maxWidth: number;
  isOver: boolean;
}

export function fitPanel(wantedWidth: number, available: number, isExpanded: boolean): PanelPlace {
  const maxWidth = available - MIN_CONVERSATION_WIDTH;
  if (isExpanded || maxWidth < MIN_PANEL_WIDTH) return { width: available, maxWidth, isOver: true };
  return { width: Math.min(maxWidth, Math.max(MIN_PANEL_WIDTH, wantedWidth)), maxWidth, isOver: false };
}
