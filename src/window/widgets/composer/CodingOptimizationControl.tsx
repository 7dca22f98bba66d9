/*
 * A toggle button in the composer that asks its owner to switch coding optimization and reports a
 * failure as a toast. The shown state comes only from `enabled`: a click passes the opposite value
 * to `onChange`, and the look changes when the owner hands the new value back. In between, only a
 * busy flag is kept here.
 */
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { Code } from 'lucide-react';
import { useState } from 'react';
import { classNames } from '../classNames';
import { Tooltip } from '../floating/Tooltip';
import { COMPOSER_CONTROL } from './look';

interface CodingOptimizationControlProps {
  enabled: boolean;
  disabled?: boolean;
  /**
   * Makes the button lower, 7 instead of 8 units of height. The label is hidden by the width of
   * the container, not by this.
   */
  compact?: boolean;
  /** Resolves to false when the change failed. The new state arrives through `enabled`. */
  onChange(enabled: boolean): unknown;
}

export function CodingOptimizationControl({ enabled, disabled, compact, onChange }: CodingOptimizationControlProps) {
  const [isBusy, setIsBusy] = useState(false);

  const toggle = async () => {
    // The button can still be clicked while busy, so this is what keeps a second change from
    // starting before the first is done.
    if (disabled || isBusy) return;
    setIsBusy(true);
    try {
      // Only an exact `false` counts as a failure, so an `onChange` that returns nothing is taken
      // as success. `await` accepts a plain value as well as a promise.
      if ((await onChange(!enabled)) === false) showErrorToast(t('coworkCodingOptimizationUpdateFailed'));
    } catch (error) {
      // Reached both when `onChange` throws at once and when its promise is rejected.
      console.warn('[CodingOptimizationControl] Failed to update coding optimization:', error);
      showErrorToast(t('coworkCodingOptimizationUpdateFailed'));
    } finally {
      // Runs after a failure as well; otherwise the button would ignore clicks from then on.
      setIsBusy(false);
    }
  };

  return (
    <Tooltip
      content={t(enabled ? 'coworkCodingOptimizationEnabledHint' : 'coworkCodingOptimizationDisabledHint')}
      position="top"
      align="end"
      delay={250}
      maxWidth="20rem"
      multiline
    >
      <button
        type="button"
        aria-pressed={enabled}
        aria-label={t(enabled ? 'coworkCodingOptimizationDisable' : 'coworkCodingOptimizationEnable')}
        // Not disabled while busy, because that would drop the focus.
        disabled={disabled}
        aria-busy={isBusy}
        onClick={toggle}
        className={classNames(
          COMPOSER_CONTROL,
          compact ? 'h-7' : 'h-8',
          enabled ? 'text-primary' : 'text-text-secondary',
        )}
      >
        <Code size={15} />
        <span className="@max-lg:hidden">{t('coworkCodingOptimization')}</span>
      </button>
    </Tooltip>
  );
}
