/*
 * Draws an editable list of name and value pairs and keeps no state of its own. The rows come from
 * the parent, and an edit, a removal or an addition builds a new array that goes out through
 * onChange. The change shows once the parent passes that array back in. Required rows keep their
 * name and cannot be removed, so just their value is open to edits.
 */
import { t } from '@window/services/i18n';
import { Button, IconButton, SecretInput, TextInput } from '@window/widgets';
import { Plus, X } from 'lucide-react';
import { isMissing, type Row } from './form';

interface RowsFieldProps {
  label: string;
  hint?: string;
  rows: Row[];
  /** Whether required rows without a value are marked. */
  marksMissing?: boolean;
  /**
   * Gets the whole new list, not just the row that changed.
   */
  onChange(rows: Row[]): void;
}

/** Names with values, which are often secrets. */
export function RowsField({ label, hint, rows, marksMissing, onChange }: RowsFieldProps) {
  // Copies the row at this index and keeps the other row objects. With A=1 and B=2, change(1, {
  // value: '3' }) hands out A=1 and B=3, and isRequired survives through the spread.
  const change = (at: number, part: Partial<Row>) =>
    onChange(rows.map((row, index) => (index === at ? { ...row, ...part } : row)));
  return (
    <fieldset className="flex flex-col gap-2">
      <legend className="mb-1.5 font-medium">{label}</legend>
      {rows.map((row, at) => {
        // While marksMissing is off, an empty required row shows no alert.
        const isMarked = marksMissing && isMissing(row);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no other identity, and hold no state
          <div key={at} className="flex flex-col gap-1">
            <div className="grid grid-cols-[2fr_3fr_auto] items-center gap-2">
              <TextInput
                aria-label={t('mcpRowName')}
                placeholder={t('mcpRowName')}
                value={row.key}
                readOnly={row.isRequired}
                className="font-mono text-code"
                onChange={event => change(at, { key: event.target.value })}
              />
              <SecretInput
                aria-label={row.key || t('mcpRowValue')}
                placeholder={t('mcpRowValue')}
                value={row.value}
                aria-invalid={isMarked}
                onChange={event => change(at, { value: event.target.value })}
              />
              <IconButton
                label={t('mcpRowRemove')}
                size="small"
                disabled={row.isRequired}
                onClick={() => onChange(rows.toSpliced(at, 1))}
              >
                <X size={14} />
              </IconButton>
            </div>
            {isMarked && (
              <p role="alert" className="text-small text-danger">
                {t('mcpRowMissing')}
              </p>
            )}
          </div>
        );
      })}
      <Button
        size="small"
        look="quiet"
        icon={<Plus size={14} />}
        className="self-start"
        onClick={() => onChange([...rows, { key: '', value: '' }])}
      >
        {t('mcpRowAdd')}
      </Button>
      {hint && <p className="text-small text-text-muted">{hint}</p>}
    </fieldset>
  );
}
