/*
 * Shows a search field above a list of the enabled skills, where each entry switches a skill on or
 * off for the draft. Names and descriptions are resolved first and then filtered by the search
 * text, while the chosen skills come from `useActiveSkills`. The surrounding Radix menu has its
 * own key handling, so `onKeyDownCapture` sees keys first and decides which belong to the field,
 * which move the focus between field and list, and which the menu gets.
 */
import { t } from '@window/services/i18n';
import { getSkillName, toggleActiveSkill, useActiveSkills, useSkillDescriptions } from '@window/services/skills';
import { useAppSelector } from '@window/state/store';
import { TextInput } from '@window/widgets';
import { Check, GraduationCap } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type KeyboardEvent, useRef, useState } from 'react';

/**
 * Equals the `h-13` class of a row (13 × 0.25rem), so the two must change together.
 */
const ROW_HEIGHT_REM = 3.25;
/**
 * With the lower bound of two rows, one skill gives a height of 6.5rem, and ten skills give 6 rows
 * or 19.5rem.
 */
const MAX_ROWS = 6;

/** The enabled skills, each of which can be chosen for the next turn. Stands in a submenu, which stays open. */
export function SkillsPopover({ draftKey }: { draftKey: string }) {
  const [search, setSearch] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const describe = useSkillDescriptions();
  const activeIds = new Set(useActiveSkills(draftKey).map(({ id }) => id));
  const wanted = search.toLowerCase();
  // Kept apart from the filtered `skills`, because the list's height depends on the number before
  // the search.
  const enabled = useAppSelector(({ skill }) => skill.skills).filter(({ enabled }) => enabled);
  // The line break keeps a search from matching across the end of a name and the start of its
  // description.
  const skills = enabled
    .map(skill => ({ ...skill, name: getSkillName(skill), description: describe(skill) }))
    .filter(({ name, description }) => `${name}\n${description}`.toLowerCase().includes(wanted));

  // Checkbox items have the role `menuitemcheckbox`, hence the match by prefix. With no skill
  // found there is no item, and the focus stays where it is.
  const firstItem = () => list.current?.querySelector<HTMLElement>('[role^="menuitem"]');

  /** The menu would take letters as a search among its entries. Here they belong to the search field. */
  const onKeyDownCapture = (event: KeyboardEvent) => {
    const isInField = event.target === field.current;
    if (isInField && event.key === 'ArrowDown') {
      event.preventDefault();
      event.stopPropagation();
      firstItem()?.focus();
    } else if (isInField && event.key !== 'Escape' && event.key !== 'Tab') {
      // Stops only the menu's handling. The browser's default is left alone, so the letter still
      // lands in the field. Escape and Tab go on to the menu.
      event.stopPropagation();
    } else if (!isInField && event.key === 'ArrowUp' && event.target === firstItem()) {
      // From the first item, the arrow leads back to the field instead of being handled by the
      // menu.
      event.preventDefault();
      event.stopPropagation();
      field.current?.focus();
    } else if (!isInField && event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey) {
      // A single character typed on an item moves the focus during the key press, so the character
      // itself is entered in the field. Space is left out because it toggles the item, and so are
      // shortcuts with Ctrl or Cmd.
      event.stopPropagation();
      field.current?.focus();
    }
  };

  return (
    <div onKeyDownCapture={onKeyDownCapture} className="flex max-h-[inherit] w-80 max-w-[calc(100vw-2rem)] flex-col">
      <TextInput
        ref={field}
        type="search"
        aria-label={t('searchSkills')}
        placeholder={t('searchSkills')}
        value={search}
        onChange={event => setSearch(event.target.value)}
        className="mb-1 shrink-0"
      />
      {/* Its height stays the same during a search, so the field never moves. */}
      <div
        ref={list}
        className="min-h-0 overflow-y-auto"
        style={{ height: `${Math.min(Math.max(enabled.length, 2), MAX_ROWS) * ROW_HEIGHT_REM}rem` }}
      >
        {skills.map(({ id, name, description, isOfficial }) => (
          <DropdownMenu.CheckboxItem
            key={id}
            checked={activeIds.has(id)}
            onCheckedChange={() => toggleActiveSkill(draftKey, id)}
            onSelect={event => event.preventDefault()} // keeps the menu open
            className="flex h-13 items-center gap-2.5 rounded-md px-2 outline-none select-none data-highlighted:bg-surface-hover"
          >
            <GraduationCap size={16} className="shrink-0 text-text-secondary" />
            <span className="min-w-0 flex-1">
              <span className="flex items-baseline gap-2">
                <span className="truncate">{name}</span>
                {isOfficial && <span className="shrink-0 text-caption text-text-muted">{t('official')}</span>}
              </span>
              {description && <span className="block truncate text-small text-text-muted">{description}</span>}
            </span>
            <DropdownMenu.ItemIndicator>
              <Check size={14} className="text-primary" />
            </DropdownMenu.ItemIndicator>
          </DropdownMenu.CheckboxItem>
        ))}
        {skills.length === 0 && <p className="px-2 py-8 text-center text-text-muted">{t('noSkillsAvailable')}</p>}
      </div>
    </div>
  );
}
