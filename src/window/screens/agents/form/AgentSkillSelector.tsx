/*
 * Shows the enabled skills as a searchable grid of checkboxes. The chosen ids belong to the
 * caller, and a toggle hands back a whole new array through onChange. The search text is kept here
 * and only narrows what is drawn, so a chosen skill that the search hides stays chosen.
 */
import { t } from '@window/services/i18n';
import { getSkillName, useSkillDescriptions } from '@window/services/skills';
import { useAppSelector } from '@window/state/store';
import { classNames, TextInput, TickBox } from '@window/widgets';
import { GraduationCap, Info } from 'lucide-react';
import { Checkbox } from 'radix-ui';
import { useState } from 'react';

interface AgentSkillSelectorProps {
  /** May contain skills that are switched off or gone. They stay chosen. */
  selectedSkillIds: string[];
  onChange(skillIds: string[]): void;
}

/** The skills with which an agent's new tasks begin. */
export function AgentSkillSelector({ selectedSkillIds, onChange }: AgentSkillSelectorProps) {
  const [search, setSearch] = useState('');
  const describe = useSkillDescriptions();
  // The selector returns the stored array itself and the filter runs afterwards, as a filter
  // inside it would yield a new array on each run. The unsearched list is kept apart from skills
  // so that the empty message can tell no enabled skills from no matches.
  const enabled = useAppSelector(({ skill }) => skill.skills).filter(({ enabled }) => enabled);
  const wanted = search.trim().toLowerCase();
  // Matches the name and description as they are displayed, without regard to case. The line break
  // between them prevents a match across the seam: with the name "Data" and the description "base
  // tools", a search for "database" finds nothing. A blank search is contained in every text and
  // so keeps all rows.
  const skills = enabled
    .map(skill => ({ ...skill, name: getSkillName(skill), description: describe(skill) }))
    .filter(({ name, description }) => `${name}\n${description}`.toLowerCase().includes(wanted));
  // Works on the full selection and not on the visible rows, so ids without a row here are carried
  // along. With ['a', 'gone'], unticking a gives ['gone'], and ticking b instead gives ['a',
  // 'gone', 'b'].
  const toggle = (id: string) =>
    onChange(
      selectedSkillIds.includes(id) ? selectedSkillIds.filter(other => other !== id) : [...selectedSkillIds, id],
    );
  return (
    <div className="flex flex-col gap-3">
      <p className="flex items-center gap-1.5 text-small text-text-muted">
        <Info size={14} className="shrink-0" />
        {t('agentSkillsHint')}
      </p>
      <TextInput
        type="search"
        aria-label={t('agentSkillsSearch')}
        placeholder={t('agentSkillsSearch')}
        value={search}
        onChange={event => setSearch(event.target.value)}
        // Enter would save the whole form.
        onKeyDown={event => event.key === 'Enter' && event.preventDefault()}
      />
      {skills.length === 0 && (
        <p className="py-8 text-center text-text-muted">
          {t(enabled.length === 0 ? 'agentSkillsNoInstalled' : 'agentSkillsNoMatches')}
        </p>
      )}
      <ul className="grid gap-2 sm:grid-cols-2">
        {skills.map(({ id, name, description }) => {
          const isSelected = selectedSkillIds.includes(id);
          return (
            <li key={id}>
              <Checkbox.Root
                checked={isSelected}
                aria-label={name}
                onCheckedChange={() => toggle(id)}
                className={classNames(
                  'flex size-full items-start gap-2.5 rounded-lg border p-3 text-left transition-colors hover:bg-surface-hover',
                  isSelected && 'border-primary',
                )}
              >
                <GraduationCap size={16} className="mt-0.5 shrink-0 text-text-secondary" />
                <span className="min-w-0 flex-1">
                  <span className="block truncate">{name}</span>
                  {description && (
                    <span className="line-clamp-2 text-small text-text-muted wrap-anywhere">{description}</span>
                  )}
                </span>
                <TickBox isTicked={isSelected} />
              </Checkbox.Root>
            </li>
          );
        })}
      </ul>
    </div>
  );
}
