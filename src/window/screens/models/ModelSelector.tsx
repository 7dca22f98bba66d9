/*
 * Lets the user pick a model from a popover with groups, keyboard movement and hover cards. The
 * store supplies the models, and value is matched against them to find the selected one. A click
 * on a row closes the popover and then either reports the model through onChange or opens a prompt
 * that says why it is not available. The visible group follows the selected model until the user
 * picks a tab, and each opening starts over. Without a usable model, a set-up button replaces all
 * of this.
 */
import { t } from '@window/services/i18n';
import { getModelIdentityKey, isModelAccessible, isSameModelIdentity, type Model } from '@window/services/models/model';
import { useAppSelector } from '@window/state/store';
import { ChevronRightIcon, classNames, getProviderIcon, Popover, SegmentedChoice } from '@window/widgets';
import { COMPOSER_CONTROL } from '@window/widgets/composer/look';
import { ChevronDown } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { getModelGroup, isProvidedModel, isUsableModel, ModelSelectorGroup } from './groups';
import { chooseDropdownSide, DROPDOWN_WIDTH, resolveDropdownListMaxHeight } from './layout';
import { ModelAccessPromptKind, ModelAccessPromptModal } from './ModelAccessPromptModal';
import { type HoveredModel, ModelHoverCard } from './ModelHoverCard';
import { ModelRow } from './ModelRow';
import { hasHoverCard, isModelAgenticBlocked, resolveModelIconProviderKey } from './modelFacts';

export interface ModelSelectorProps {
  /**
   * May name a model that is no longer in the store. The trigger then shows its general label, as
   * it does for null.
   */
  value?: Model | null;
  /**
   * Not called for a blocked or inaccessible model; those open a prompt instead.
   */
  onChange(model: Model, choice: { group: ModelSelectorGroup }): void;
  /** Takes the list's place while no model is set up. */
  onSetUpModel(): void;
  disabled?: boolean;
  /** Footer with the chosen model. A click shows the model's group. */
  showCurrentModelFooter?: boolean;
  className?: string;
  returnFocusTo?: RefObject<HTMLElement | null>;
}

const HOVER_DELAY_MS = 200;

const GROUP_TEXTS = {
  [ModelSelectorGroup.Server]: 'modelSelectorGroupServer',
  [ModelSelectorGroup.User]: 'modelSelectorGroupUser',
} as const;

export function ModelSelector(props: ModelSelectorProps) {
  const { value, onChange, onSetUpModel, disabled, showCurrentModelFooter, className, returnFocusTo } = props;
  const models = useAppSelector(state => state.model.availableModels).filter(isProvidedModel);
  const trigger = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // Placeholder values until the popover opens, when changeOpen measures the real ones.
  const [{ side, space }, setPlace] = useState({ side: 'top' as 'top' | 'bottom', space: 0 });
  // Undefined means that the list follows the group of the selected model.
  const [chosenGroup, setChosenGroup] = useState<ModelSelectorGroup>();
  const [prompt, setPrompt] = useState<ModelAccessPromptKind>();
  const { hovered, enter, leave } = useHoveredModel();

  const look = classNames(COMPOSER_CONTROL, 'h-8 min-w-0 text-text-secondary', className);
  const firstUsable = models.find(isUsableModel);
  // This return has to stay below the hooks above, because React needs the same hooks in the same
  // order on each render.
  if (!firstUsable) {
    return (
      <button type="button" disabled={disabled} onClick={onSetUpModel} className={look}>
        {t('modelSelectorSetUp')}
      </button>
    );
  }

  // Takes the object out of models rather than value itself, because the rows below compare it by
  // reference.
  const selected = value && models.find(model => isSameModelIdentity(model, value));
  // Keeps the order of the enum and leaves out groups without a model, so no tab leads to an empty
  // list.
  const groups = Object.values(ModelSelectorGroup).filter(group =>
    models.some(model => getModelGroup(model) === group),
  );
  const ownGroup = getModelGroup(selected ?? firstUsable);
  // A picked group can lose its last model while the popover is open. The list then falls back to
  // the group of the selected or first usable model.
  const group = chosenGroup && groups.includes(chosenGroup) ? chosenGroup : ownGroup;
  const listed = models.filter(model => getModelGroup(model) === group);
  // Exactly one row takes part in the Tab order. If the selected model is in the other group, the
  // first row stands in, or Tab would reach no row.
  const tabStop = selected && listed.includes(selected) ? selected : listed[0];
  const hasTabs = groups.length > 1;
  const hasFooter = Boolean(showCurrentModelFooter && selected);

  const changeOpen = (open: boolean) => {
    // Drops a waiting or visible card on opening as well as on closing, so that none from the last
    // time comes back.
    leave();
    if (open) {
      // Measured on each opening, since the trigger or the window may have moved or changed size
      // in between.
      setPlace(chooseDropdownSide(trigger.current!.getBoundingClientRect(), innerHeight));
      setChosenGroup(undefined);
    }
    setIsOpen(open);
  };
  const choose = (model: Model) => {
    // Closes first, so that a prompt does not appear on top of the open popover.
    changeOpen(false);
    // Comes before the access check, so a model to which both apply gets this prompt and not the
    // sign-in.
    if (isModelAgenticBlocked(model)) setPrompt(ModelAccessPromptKind.AgenticNotReady);
    else if (!isModelAccessible(model)) setPrompt(ModelAccessPromptKind.Login);
    else onChange(model, { group: getModelGroup(model) });
  };

  return (
    <>
      <Popover
        isOpen={isOpen}
        onOpenChange={changeOpen}
        side={side}
        align="start"
        label={t('modelSelector')}
        returnFocusTo={returnFocusTo}
        trigger={
          <button
            ref={trigger}
            type="button"
            disabled={disabled}
            title={selected?.name}
            aria-label={t('labelled', { label: t('modelSelector'), value: selected?.name ?? '' })}
            className={look}
          >
            {selected && (
              <span aria-hidden="true" className="flex shrink-0 [&>*]:size-4">
                {getProviderIcon(resolveModelIconProviderKey(selected))}
              </span>
            )}
            <span className="min-w-0 truncate">{selected?.name ?? t('modelSelector')}</span>
            <ChevronDown size={12} className="shrink-0" />
          </button>
        }
      >
        <div style={{ width: DROPDOWN_WIDTH - 8 }}>
          {hasTabs && (
            <div className="border-b p-1.5">
              <SegmentedChoice<ModelSelectorGroup>
                label={t('modelSelector')}
                value={group}
                options={groups.map(name => ({ value: name, label: t(GROUP_TEXTS[name]) }))}
                onChange={setChosenGroup}
              />
            </div>
          )}
          <div
            ref={showSelected}
            role="listbox"
            aria-label={t('modelSelector')}
            tabIndex={-1}
            onKeyDown={walk}
            className="overflow-y-auto"
            style={{ maxHeight: resolveDropdownListMaxHeight(space, hasTabs, hasFooter) }}
          >
            {listed.map(model => (
              <ModelRow
                key={getModelIdentityKey(model)}
                model={model}
                isSelected={model === selected}
                isTabStop={model === tabStop}
                onSelect={() => choose(model)}
                onEnter={row => enter(model, row)}
                onLeave={leave}
              />
            ))}
          </div>
          {hasFooter && (
            <button
              type="button"
              onClick={() => setChosenGroup(ownGroup)}
              className="flex h-8 w-full items-center gap-2 border-t px-2 text-small text-text-muted"
            >
              {t('modelSelectorCurrentModel')}
              <span className="min-w-0 flex-1 truncate text-left">{selected?.name}</span>
              {ownGroup !== group && <ChevronRightIcon className="size-4" />}
            </button>
          )}
        </div>
      </Popover>
      {isOpen && hovered && <ModelHoverCard {...hovered} />}
      {prompt && <ModelAccessPromptModal promptKind={prompt} onClose={() => setPrompt(undefined)} />}
    </>
  );
}

/** The panel focuses the chosen row without scrolling, so scroll to it here. */
function showSelected(list: HTMLElement | null): void {
  // Runs as a ref callback, with null when the list goes away. As a module-level function it keeps
  // its identity, so React does not call it again on each render and undo the user's scrolling.
  const row = list?.querySelector<HTMLElement>('[aria-selected="true"]');
  // Centres the row: at offset 500, in a list at offset 40 that is 200 high, a row of 32 gives 500
  // - 40 - 84 = 376. The browser clamps results outside the scroll range.
  if (list && row) list.scrollTop = row.offsetTop - list.offsetTop - (list.clientHeight - row.offsetHeight) / 2;
}

/**
 * Moves focus only. Choosing still takes a click, or Enter or Space on the focused row.
 */
function walk(event: KeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="option"]')];
  // Gives -1 while the list itself has the focus, so ArrowDown then goes to row 0.
  const at = rows.indexOf(document.activeElement as HTMLElement);
  const next = { ArrowDown: rows[at + 1], ArrowUp: rows[at - 1], Home: rows[0], End: rows.at(-1) }[event.key];
  // Leaves other keys to the browser and the popover, and has to come before preventDefault for
  // that.
  if (!['ArrowDown', 'ArrowUp', 'Home', 'End'].includes(event.key)) return;
  // Also applies at either end, where there is no next row: the focus stays and the list does not
  // scroll.
  event.preventDefault();
  next?.focus();
}

/** Returns the hovered model only after a short delay. Otherwise cards would flash while the pointer moves. */
function useHoveredModel() {
  const [hovered, setHovered] = useState<HoveredModel>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops a waiting timer from setting state after the selector is gone.
  useEffect(() => () => clearTimeout(timer.current), []);
  return {
    hovered,
    enter(model: Model, row: HTMLElement) {
      // Restarts the delay, so only the row where the pointer rests gets a card.
      clearTimeout(timer.current);
      timer.current = setTimeout(() => {
        // Looked up when the delay is over, so the rectangles match where things are by then. The
        // dialog is the panel around the list, and without one no card appears.
        const list = row.closest('[role="dialog"]')?.getBoundingClientRect();
        // A model without a card clears the one before it.
        setHovered(list && hasHoverCard(model) ? { model, row: row.getBoundingClientRect(), list } : undefined);
      }, HOVER_DELAY_MS);
    },
    leave() {
      // Without this, a card could still appear after the pointer has left.
      clearTimeout(timer.current);
      setHovered(undefined);
    },
  };
}
