/*
 * Turns bare drawings into icon components. Except for the last icon, each drawing goes through
 * outlineGlyph with a grid size and a stroke width, and comes back as an SVG that takes its colour
 * from the text around and its size from the caller's classes. Path data is written in the units
 * of its own grid, so it cannot move to an icon with another grid unchanged. The two panel icons
 * pick one of two ready-made variants by a flag.
 */
import type { ReactNode, SVGProps } from 'react';
import { outlineGlyph } from './outlineGlyph';

const composerGlyph = (drawing: ReactNode) => outlineGlyph(34, 2.4, drawing);

export const GoalIcon = composerGlyph(
  <>
    <path d="M17 7A10 10 0 1 0 27 17M17 12.5A4.5 4.5 0 1 0 21.5 17" />
    <path d="M17 17 27 7M21.5 7H27v5.5" />
  </>,
);

export const PaperClipIcon = composerGlyph(
  <path d="m27 16.2-9.6 9.6a6.1 6.1 0 0 1-8.6-8.6l9.9-9.9a4.1 4.1 0 0 1 5.8 5.8l-9.7 9.7a2.05 2.05 0 0 1-2.9-2.9l8.9-8.9" />,
);

export const PlanModeIcon = composerGlyph(
  <>
    <path d="m6.5 11 2.3 2.3L13 9M17.5 11H28M17.5 23H28" />
    <circle cx="9.5" cy="23" r="2.5" />
  </>,
);

export const PromptAddIcon = composerGlyph(<path d="M17 7v20M7 17h20" />);

export const EditIcon = composerGlyph(
  <path d="m7 27 1.4-6.3L22.3 6.8a2.4 2.4 0 0 1 3.4 0l1.5 1.5a2.4 2.4 0 0 1 0 3.4L13.3 25.6 7 27zM19.3 9.8l4.9 4.9" />,
);

export const ChevronRightIcon = outlineGlyph(24, 2, <path d="m9 6 6 6-6 6" />);

export const ClockIcon = outlineGlyph(
  24,
  2,
  <>
    <circle cx="12" cy="12" r="9" />
    <path d="M12 7v5h4" />
  </>,
);

export const KitsIcon = outlineGlyph(
  24,
  1.6,
  <>
    <path d="m7 2.8 4.2 4.2L7 11.2 2.8 7z" />
    <rect x="13.8" y="3.5" width="7" height="7" rx="1.8" />
    <circle cx="7" cy="17.2" r="3.6" />
    <circle cx="17.3" cy="17.2" r="3.6" />
  </>,
);

/** A program or service that the agent is connected with. */
export const ConnectorIcon = outlineGlyph(
  24,
  1.5,
  <path d="M9 2.5V7m6-4.5V7M6.5 7h11v3.5a5.5 5.5 0 0 1-11 0zM12 16v2a3.5 3.5 0 0 0 7 0v-.5a2 2 0 0 1 2.5-2" />,
);

/** The divider's position shows whether the panel is folded. */
export function SidebarToggleIcon({ className, isCollapsed }: { className?: string; isCollapsed: boolean }) {
  const Frame = isCollapsed ? CollapsedSidebar : OpenSidebar;
  return <Frame className={className} />;
}

/** The panel at the right of a conversation. */
export function ArtifactPanelIcon({ open, className }: { open: boolean; className?: string }) {
  const Frame = open ? OpenPanel : ClosedPanel;
  return <Frame className={className} />;
}

/**
 * The frame spans x 1.5 to 14.5. A divider at 3.5 leaves a strip of 2 units on the left and one at
 * 5.5 leaves 4; for the right side, 12.5 leaves 2 and 10.5 leaves 4.
 */
const framed = (dividerX: number) =>
  outlineGlyph(
    16,
    1.25,
    <>
      <rect x="1.5" y="2" width="13" height="12" rx="2" />
      <path d={`M${dividerX} 2v12`} />
    </>,
  );
const CollapsedSidebar = framed(3.5);
const OpenSidebar = framed(5.5);
const OpenPanel = framed(10.5);
const ClosedPanel = framed(12.5);

/**
 * The fills are fixed and ignore the text colour. As the props are spread last, a caller can
 * replace the viewBox and aria-hidden too.
 */
export function TaskPauseIcon(props: SVGProps<SVGSVGElement>) {
  return (
    <svg viewBox="0 0 34 34" aria-hidden="true" {...props}>
      <circle cx="17" cy="17" r="13" fill="#000" />
      <rect x="12" y="12" width="10" height="10" rx="2" fill="#fff" />
    </svg>
  );
}
