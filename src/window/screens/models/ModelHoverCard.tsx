/*
 * Draws a floating card with the facts of the model under the pointer or keyboard focus. The
 * caller measures the row and the list, and the card derives its place from these two rectangles.
 * It renders into the body with a fixed position, so the scrolling list cannot clip it, and it
 * lets pointer events through.
 */
import { t } from '@window/services/i18n';
import type { Model } from '@window/services/models/model';
import { useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { placeHoverCard, resolveHoverCardTop } from './layout';
import { isModelAgenticBlocked, readModelFacts } from './modelFacts';

/**
 * Both rectangles are in viewport coordinates, which a fixed position needs. A new row rectangle
 * makes the card place itself again.
 */
export interface HoveredModel {
  model: Model;
  row: DOMRect;
  list: DOMRect;
}

export function ModelHoverCard({ model, row, list }: HoveredModel) {
  const card = useRef<HTMLDivElement>(null);
  // Just a first guess. The layout effect corrects it before the browser paints, so no jump is
  // seen.
  const [top, setTop] = useState(row.top);
  // Its height is known only once it is drawn.
  useLayoutEffect(() => setTop(resolveHoverCardTop(row.top, card.current!.offsetHeight, innerHeight)), [row]);

  const { description, costMultiplier, supportsImage, supportsThinking } = readModelFacts(model);
  // Unsupported abilities leave false in the array, which the filter removes.
  const abilities = [
    supportsImage && t('modelSupportsImageInputBadge'),
    supportsThinking && t('modelSupportsThinkingBadge'),
  ].filter(Boolean);
  return createPortal(
    <div
      ref={card}
      style={{ top, ...placeHoverCard(list, innerWidth) }}
      className="pointer-events-none fixed z-[10001] flex flex-col gap-1 rounded-lg bg-surface-raised p-3 text-small shadow-floating animate-appear"
    >
      <p className="font-medium wrap-anywhere">{model.name}</p>
      {description && <p className="text-text-secondary">{description}</p>}
      {isModelAgenticBlocked(model) && <p className="text-warning">{t('serverModelAgenticNotReady')}</p>}
      {costMultiplier && (
        <p className="text-text-muted">
          ({t('modelCostMultiplierLabel')} x{costMultiplier})
        </p>
      )}
      {abilities.length > 0 && <p className="text-text-muted">{abilities.map(ability => `✓ ${ability}`).join('  ')}</p>}
    </div>,
    document.body,
  );
}
