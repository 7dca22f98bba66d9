/*
 * Draws a question's options as toggle buttons and reports clicks by label. It keeps no state: the
 * parent passes in the answers, changes them in its callback and renders the list again with the
 * result. Number keys are handled elsewhere, and the hints here just show them.
 */
import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { Check } from 'lucide-react';
import { KeyHint } from './KeyHint';
import { type Answers, isChosen } from './rules/answers';
import type { PermissionQuestion } from './rules/questions';

interface OptionListProps {
  question: PermissionQuestion;
  /**
   * May hold answers to other questions too, as in the wizard; the question being shown picks out
   * its own.
   */
  answers: Answers;
  /**
   * Called for options that are already chosen as well. Whether that removes the choice is up to
   * the parent.
   */
  onSelect(label: string): void;
}

/** Large buttons, each with the key that chooses it. */
export function OptionList({ question, answers, onSelect }: OptionListProps) {
  // The flag changes just the look and the hint: square marks with a tick for several choices,
  // round ones with a dot for one.
  const { multiSelect, options } = question;
  return (
    <fieldset aria-label={question.question} className="flex flex-col gap-2">
      {multiSelect && <p className="-mt-2 text-small text-text-muted">{t('requestSeveral')}</p>}
      {options.map(({ label, description }, index) => {
        // Decided by label, not by place, so two options with the same label are marked together.
        const chosen = isChosen(question, label, answers);
        // The hint is limited to the first nine options, as a single digit key reaches no further.
        // A tenth option has no hint but can still be clicked.
        return (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: labels may repeat, places do not change
            key={index}
            type="button"
            aria-pressed={chosen}
            onClick={() => onSelect(label)}
            className={classNames(
              'flex w-full items-start gap-3 rounded-lg border px-3 py-2.5 text-left transition-colors',
              chosen ? 'border-primary bg-primary/8' : 'hover:bg-surface-hover',
            )}
          >
            <span
              aria-hidden="true"
              className={classNames(
                'mt-0.5 flex size-4.5 shrink-0 items-center justify-center border',
                multiSelect ? 'rounded-sm' : 'rounded-full',
                chosen ? 'border-primary bg-primary text-primary-foreground' : 'border-text-muted',
              )}
            >
              {chosen && (multiSelect ? <Check size={12} /> : <span className="size-1.5 rounded-full bg-current" />)}
            </span>
            <span className="min-w-0 flex-1 wrap-anywhere">
              <span className="block font-medium">{label}</span>
              {description && <span className="mt-0.5 block text-small text-text-secondary">{description}</span>}
            </span>
            {index < 9 && <KeyHint number={index + 1} className="mt-0.5 text-text-muted" />}
          </button>
        );
      })}
    </fieldset>
  );
}
