/*
 * Turns light markup in a text into React nodes. Each renderer gives renderPieces a pattern and a
 * function for its matches, and gets back matches and plain text in their order.
 */
import type { ReactNode } from 'react';

/**
 * Groups 1 and 2 hold a link, group 3 muted text, so a missing address means muted.
 */
const LINK_OR_MUTED = /\[([^\]]+)\]\(([^)]+)\)|~~([^~]+)~~/g;
const STRESSED = /\*\*([^*]+)\*\*/g;

/** `[label](address)` opens in the system's browser; `~~text~~` is quiet, not struck through. */
export const renderTextWithLinks = (text: string): ReactNode[] =>
  renderPieces(text, LINK_OR_MUTED, ([, label, address, muted], key) =>
    address ? (
      <button
        key={key}
        type="button"
        onClick={() => window.desktopBridge?.shell.openExternal(address)}
        className="text-primary hover:underline"
      >
        {label}
      </button>
    ) : (
      <span key={key} className="text-text-muted">
        {muted}
      </span>
    ),
  );

/** `**text**` stands out. */
export const renderSubtitleWithHighlight = (text: string): ReactNode[] =>
  renderPieces(text, STRESSED, ([, stressed], key) => (
    <strong key={key} className="font-semibold text-primary">
      {stressed}
    </strong>
  ));

function renderPieces(
  text: string,
  pattern: RegExp,
  render: (match: RegExpExecArray, key: number) => ReactNode,
): ReactNode[] {
  // With STRESSED, 'a **b** c' gives 'a ', the element for b with key 2, and ' c'. An empty text
  // gives no pieces.
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const match of text.matchAll(pattern)) {
    if (match.index > end) pieces.push(text.slice(end, match.index));
    pieces.push(render(match, match.index));
    end = match.index + match[0].length;
  }
  if (end < text.length) pieces.push(text.slice(end));
  return pieces;
}
