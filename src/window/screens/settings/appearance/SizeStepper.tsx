/*
 * Steps a size by one pixel at a time; it holds no value itself, but hands the wanted one to
 * `onChange` and shows what the parent passes back.
 */
import { t } from '@window/services/i18n';
import { IconButton } from '@window/widgets';
import { Minus, Plus } from 'lucide-react';

interface SizeStepperProps {
  label: string;
  /** In pixels. */
  value: number;
  min: number;
  max: number;
  onChange(value: number): void;
}

export function SizeStepper({ label, value, min, max, onChange }: SizeStepperProps) {
  // Keeps each step within the bounds: with a `max` of 20, a step to 21 gives 20, and a value of
  // 30 from outside the range comes back to 20 with either button.
  const change = (to: number) => onChange(Math.min(max, Math.max(min, to)));
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div role="group" aria-label={label} className="flex items-center gap-1">
      <IconButton label={t('smaller')} size="small" aria-disabled={value <= min} onClick={() => change(value - 1)}>
        <Minus size={14} />
      </IconButton>
      <output className="min-w-12 text-center whitespace-nowrap tabular-nums">{value} px</output>
      <IconButton label={t('larger')} size="small" aria-disabled={value >= max} onClick={() => change(value + 1)}>
        <Plus size={14} />
      </IconButton>
    </div>
  );
}
