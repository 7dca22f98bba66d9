/*
 * Renders an editable form from a JSON schema and reports each edit as a dotted path with its new
 * value. The layout helper splits the schema into top-level fields and folding groups; each field
 * then looks up its own schema, hint and stored value by path and picks a control by kind. The
 * record belongs to the caller, which must apply onChange and pass the new value back. Fields keep
 * only the text last typed, so that rewriting a parsed value does not disturb typing.
 */
import { isSameJson } from '@shared/json';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { type ReactNode, useState } from 'react';
import { classNames } from '../classNames';
import { Field, SettingRow } from '../controls/Field';
import { Select } from '../controls/Select';
import { Switch } from '../controls/Switch';
import { SecretInput, TextArea, TextInput } from '../controls/TextInput';
import { ChevronRightIcon } from '../icons/glyphs';
import { type FieldKind, fieldKind, fits, fromText, toText } from './fieldValue';
import { collectFieldPaths, type Hints, type Schema, schemaAt, valueAt } from './layout';

interface SchemaFormProps {
  /** A JSON schema of the record. */
  schema: Schema;
  /**
   * Keyed by the same dotted paths as the fields, such as 'group.a'; a group's label is found
   * under its bare name.
   */
  hints: Hints;
  value: Record<string, unknown>;
  /** Undefined removes the value. */
  onChange(path: string, value: unknown): void;
}

/** A form for a record that the program knows only by its schema. */
export function SchemaForm(props: SchemaFormProps) {
  const { topLevelFields, groups } = collectFieldPaths(props.schema, props.hints);
  return (
    <div className="flex flex-col gap-4">
      {topLevelFields.map(path => (
        <SchemaField key={path} path={path} {...props} />
      ))}
      {groups.map(({ key, children }) => (
        <Group key={key} label={props.hints[key]?.label ?? key}>
          {children.map(path => (
            <SchemaField key={path} path={path} {...props} />
          ))}
        </Group>
      ))}
    </div>
  );
}

/**
 * A closed group unmounts its fields, so their typed text is lost. On reopening, they show the
 * stored value as toText writes it.
 */
function Group({ label, children }: { label: string; children: ReactNode }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <section className="rounded-lg border">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className="flex h-10 w-full items-center gap-2 px-3 text-left font-medium"
      >
        <ChevronRightIcon className={classNames('size-4 transition-transform', isOpen && 'rotate-90')} />
        {label}
      </button>
      {isOpen && <div className="flex flex-col gap-4 px-3 pt-1 pb-4">{children}</div>}
    </section>
  );
}

/**
 * Lists just the kinds for which fits can return false; the others have no message.
 */
const WRONG_TYPES: Partial<Record<FieldKind, TextKey>> = {
  number: 'schemaFormNumber',
  whole: 'schemaFormWhole',
  json: 'schemaFormJson',
};

function SchemaField({ path, schema, hints, value: record, onChange }: SchemaFormProps & { path: string }) {
  const property = schemaAt(schema, path);
  const kind = fieldKind(property);
  const { label = path, placeholder, sensitive } = hints[path] ?? {};
  const value = valueAt(record, path);
  const hint = typeof property.description === 'string' ? property.description : undefined;
  // What was typed stays as it is, even if the stored value would be written in another way.
  const [typed, setTyped] = useState<string>();

  // The hooks stand above this early return, as React needs them called in the same order even if
  // the kind changes.
  if (kind === 'switch') {
    return (
      <SettingRow label={label} hint={hint}>
        <Switch
          label={label}
          checked={(value ?? property.default) === true}
          onChange={checked => onChange(path, checked)}
        />
      </SettingRow>
    );
  }
  // Options carry the index in the enum, because its entries need not be strings. With ['low',
  // 'high'], a stored 'high' selects '1'. A value that is not in the list gives '-1', and choosing
  // that entry reads choices[-1], which is undefined and so removes the value.
  if (kind === 'choice') {
    const choices = property.enum as unknown[];
    return (
      <Field label={label} hint={hint}>
        <Select
          value={String(choices.indexOf(value ?? property.default))}
          options={[
            { value: '-1', label: t('schemaFormUnset') },
            ...choices.map((choice, index) => ({ value: String(index), label: String(choice) })),
          ]}
          onChange={chosen => onChange(path, choices[Number(chosen)])}
          className="w-full"
        />
      </Field>
    );
  }
  const wrongType = WRONG_TYPES[kind];
  // An absent value is no error. A text that could not be parsed is stored as a string, which is
  // how it is recognised here after a reload as well.
  const error = value !== undefined && !fits(kind, value) && wrongType;
  // The typed text is shown only while it still stands for the stored value. Typing [1,2] into a
  // JSON field keeps it on one line, though toText would spread it over several; if the caller
  // then sets [3], the stored value shows instead.
  const isTyped = typed !== undefined && isSameJson(fromText(kind, typed), value);
  const common = { value: isTyped ? typed : toText(kind, value), placeholder, 'aria-invalid': !!error };
  const take = ({ target }: { target: { value: string } }) => {
    setTyped(target.value);
    onChange(path, fromText(kind, target.value));
  };
  return (
    <Field
      label={label}
      hint={hint ?? (kind === 'list' && t('schemaFormListHint'))}
      error={error && t('schemaFormWrongType', { type: t(error) })}
    >
      {kind === 'list' || kind === 'json' ? (
        <TextArea rows={3} spellCheck={false} className="font-mono text-code" {...common} onChange={take} />
      ) : sensitive ? (
        <SecretInput {...common} onChange={take} />
      ) : (
        <TextInput {...common} onChange={take} />
      )}
    </Field>
  );
}
