/*
 * Draws one model as an option of the list and tells the parent about clicks, hovering and focus.
 * It holds no state: the parent decides which row is selected and which one Tab reaches. A model
 * that cannot be chosen is dimmed but still reports clicks, so the parent has to check it again in
 * onSelect. Pointer entry and keyboard focus both lead to onEnter, while focus from a mouse click
 * does not.
 */
import { t } from '@window/services/i18n';
import { isModelAccessible, type Model } from '@window/services/models/model';
import { ClockIcon, classNames, getProviderIcon } from '@window/widgets';
import { Check, Lock } from 'lucide-react';
import type { ReactNode } from 'react';
import { MODEL_ITEM_HEIGHT } from './layout';
import { canBeChosen, isModelAgenticBlocked, readModelFacts, resolveModelIconProviderKey } from './modelFacts';

interface ModelRowProps {
  model: Model;
  /**
   * Can be true for a model that cannot be chosen. Such a row keeps its bold name and
   * aria-selected, but gets no check mark.
   */
  isSelected: boolean;
  /** The one that the Tab key reaches; arrow keys lead to the others. */
  isTabStop: boolean;
  /**
   * Also called for rows marked as aria-disabled, since that attribute does not stop clicks.
   */
  onSelect(): void;
  /**
   * Passes the element itself, so that the parent can measure it later.
   */
  onEnter(row: HTMLElement): void;
  onLeave(): void;
}

export function ModelRow({ model, isSelected, isTabStop, onSelect, onEnter, onLeave }: ModelRowProps) {
  const { costMultiplier, supportsImage } = readModelFacts(model);
  // Free to be chosen; it says nothing about the cost.
  const isFree = canBeChosen(model);
  const isChosen = isSelected && isFree;
  return (
    <button
      type="button"
      role="option"
      aria-selected={isSelected}
      // Not disabled, because a click explains why the model cannot be chosen.
      aria-disabled={!isFree}
      tabIndex={isTabStop ? 0 : -1}
      onClick={onSelect}
      onPointerEnter={event => onEnter(event.currentTarget)}
      onPointerLeave={onLeave}
      onFocus={({ currentTarget: row }) => row.matches(':focus-visible') && onEnter(row)}
      onBlur={onLeave}
      style={{ height: MODEL_ITEM_HEIGHT }}
      className={classNames(
        'flex w-full items-center gap-2 rounded-md px-2 text-left outline-none hover:bg-surface-hover focus-visible:bg-surface-hover',
        isChosen && 'bg-surface-hover',
        !isFree && 'opacity-55',
      )}
    >
      <span aria-hidden="true" className="flex size-5 shrink-0 items-center justify-center [&>*]:size-[18px]">
        {getProviderIcon(resolveModelIconProviderKey(model))}
      </span>
      <span className={classNames('min-w-0 truncate', isSelected && 'font-medium')}>{model.name}</span>
      {costMultiplier && (
        <span className="shrink-0 text-caption text-text-muted">
          x{costMultiplier} {t('authCreditsUnit')}
        </span>
      )}
      <span className="flex-1" />
      {supportsImage && <Badge>{t('modelSupportsImageInputBadge')}</Badge>}
      {isModelAgenticBlocked(model) ? (
        <Badge>
          <ClockIcon className="size-3" />
          {t('modelSelectorAgenticVerifyingBadge')}
        </Badge>
      ) : (
        !isModelAccessible(model) && <Lock size={14} className="shrink-0 text-text-muted" />
      )}
      {isChosen && <Check size={15} className="shrink-0 text-primary" />}
    </button>
  );
}

/**
 * The small grey label shared by the image ability and the pending state.
 */
function Badge({ children }: { children: ReactNode }) {
  return (
    <span className="flex shrink-0 items-center gap-1 rounded-sm bg-text-muted/12 px-1.5 text-caption text-text-muted">
      {children}
    </span>
  );
}
