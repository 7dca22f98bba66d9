import { createPortal } from 'react-dom';

interface PathTooltipProps {
  path: string;
  /** In window coordinates. */
  anchorRect?: DOMRect | null;
  visible: boolean;
}

/** The whole path above what shows only a part of it; also above image previews. */
export function PathTooltip({ path, anchorRect, visible }: PathTooltipProps) {
  if (!visible || !anchorRect) return null;
  return createPortal(
    <div
      role="tooltip"
      className="pointer-events-none fixed z-[10002] max-w-[400px] rounded-md bg-foreground px-2 py-1 text-small break-all text-background"
      style={{
        top: anchorRect.top - 8,
        left: anchorRect.left + anchorRect.width / 2,
        transform: 'translate(-50%, -100%)',
      }}
    >
      {path}
    </div>,
    document.body,
  );
}
