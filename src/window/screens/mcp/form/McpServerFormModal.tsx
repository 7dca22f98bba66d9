/*
 * Shows the dialog in which a server is added or edited, by form fields or, for a blank new
 * server, by pasted JSON. Submitting first checks the input synchronously; only a valid input
 * yields a function that starts the asynchronous save or import. The error text that this work
 * resolves to appears in the dialog, while closing after a success is left to the caller. Form and
 * JSON text are both held by the modal, so switching modes loses neither.
 */
import type { McpServerInput, McpServerRecord, McpTransportType } from '@shared/mcp/records';
import { t } from '@window/services/i18n';
import type { McpRegistryEntry } from '@window/services/mcp';
import { Button, Dialog, Field, FormError, SegmentedChoice, Spinner, TextArea, TextInput } from '@window/widgets';
import { useId, useState } from 'react';
import { checkForm, type McpForm, toForm } from './form';
import { JsonField, readServers } from './JsonImport';
import { RowsField } from './RowsField';

interface McpServerFormModalProps {
  /** The server to edit. */
  server?: McpServerRecord;
  /** The entry of the catalogue from which the server comes. */
  entry?: McpRegistryEntry;
  /** Names of all servers. */
  existingNames: string[];
  /** Both return an error text if it failed. After a success the caller closes the dialog. */
  onSave(input: McpServerInput): Promise<string | undefined>;
  /**
   * Receives all parsed servers in one call, after their names were checked against existingNames.
   */
  onImportJson(servers: McpServerInput[]): Promise<string | undefined>;
  onClose(): void;
}

type InputMode = 'form' | 'json';

/**
 * The literal types from "as const" let the hints pass as text keys and the values as transport
 * types.
 */
const TRANSPORTS = [
  { value: 'stdio', label: 'stdio', hint: 'mcpTransportStdio' },
  { value: 'http', label: 'HTTP', hint: 'mcpTransportHttp' },
  { value: 'sse', label: 'SSE', hint: 'mcpTransportSse' },
] as const;

/** Adds a server, or changes one. */
export function McpServerFormModal(props: McpServerFormModalProps) {
  const { server, entry, existingNames, onSave, onImportJson, onClose } = props;
  // The submit button sits in the dialog's actions, outside the form element, and is tied to it by
  // this id.
  const formId = useId();
  // Only a blank new server can come from JSON. Editing and catalogue entries stay with the form.
  const isNew = !server && !entry;
  const [mode, setMode] = useState<InputMode>('form');
  // Computed once at mounting; later changes of server or entry don't reach the fields. The dialog
  // has to be mounted anew for another server.
  const [form, setForm] = useState(() => toForm(server, entry));
  const [json, setJson] = useState('');
  const [error, setError] = useState<string>();
  // Set by a failed check and kept until the next one, so the marks don't come and go while the
  // user types.
  const [marksMissing, setMarksMissing] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  // Merges into the latest state, so two edits in one event don't overwrite each other.
  const edit = (change: Partial<McpForm>) => setForm(form => ({ ...form, ...change }));

  const submit = async () => {
    // Needed because aria-disabled doesn't stop a form from being submitted, for instance with
    // Enter.
    if (isBusy) return;
    setError(undefined);
    // Each preparation returns the work to start, or undefined after setting its own error. Busy
    // therefore begins only when there is something to wait for.
    const work = mode === 'json' ? prepareImport() : prepareSave();
    if (!work) return;
    setIsBusy(true);
    // Resolves to undefined after a success, which leaves the error line empty.
    setError(await work());
    setIsBusy(false);
  };
  const prepareImport = () => {
    const servers = readServers(json, existingNames);
    // An array means valid servers, a string is the reason for refusing them.
    if (typeof servers !== 'string') return () => onImportJson(servers);
    setError(servers);
    return undefined;
  };
  const prepareSave = () => {
    // The edited server's own name must not count as taken, or saving it unchanged would fail.
    // With "a" and "b" existing, editing "a" checks against "b" only.
    const otherNames = existingNames.filter(name => name !== server?.name);
    // The entry matters to the check only when a server is being added from it. For an existing
    // server it is withheld.
    const check = checkForm(form, otherNames, server ? undefined : entry);
    setMarksMissing(!check.ok);
    if (check.ok) {
      // Puts the checked URL back into the field, so after a failed save the user sees the one
      // that was submitted.
      if (check.input.url) edit({ url: check.input.url });
      return () => onSave(check.input);
    }
    // The check can fail without a text. The error line then stays empty and only the marks point
    // to what is missing.
    setError(check.error && t(check.error));
    return undefined;
  };

  return (
    <Dialog
      title={server ? t('editMcpServer') : (entry?.name ?? t('addMcpServer'))}
      keepsOpen
      onClose={onClose}
      className="w-[38rem]"
      actions={
        <>
          <Button onClick={onClose}>{t('cancel')}</Button>
          {/* Never disabled: the focus would be lost with it. */}
          <Button look="primary" type="submit" form={formId} aria-disabled={isBusy} icon={isBusy && <Spinner />}>
            {t(server ? 'save' : mode === 'json' ? 'mcpImport' : 'add')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className="flex flex-col gap-4 pt-1"
        onSubmit={event => {
          // Keeps the browser from submitting the form itself, which would load a new page.
          event.preventDefault();
          void submit();
        }}
      >
        {isNew && (
          <div>
            <SegmentedChoice
              label={t('mcpFormMode')}
              value={mode}
              options={[
                { value: 'form', label: t('mcpFormModeForm') },
                { value: 'json', label: t('mcpFormModeJson') },
              ]}
              onChange={chosen => {
                setMode(chosen);
                // The error belonged to the mode being left.
                setError(undefined);
              }}
            />
          </div>
        )}
        {mode === 'json' ? (
          <JsonField value={json} onChange={setJson} />
        ) : (
          <FormFields form={form} marksMissing={marksMissing} onChange={edit} />
        )}
        <FormError text={error} />
      </form>
    </Dialog>
  );
}

interface FormFieldsProps {
  form: McpForm;
  marksMissing: boolean;
  onChange(change: Partial<McpForm>): void;
}

/**
 * Draws the fields for the chosen transport and passes each change up as a partial form. Switching
 * the transport only changes which fields are visible: a command typed for stdio is still there
 * after a detour to HTTP. Only the environment rows receive marksMissing, the header rows don't.
 */
function FormFields({ form, marksMissing, onChange }: FormFieldsProps) {
  // The assertion relies on TRANSPORTS listing each transport type a form can hold. A new type
  // must be added there, or this line throws.
  const { hint } = TRANSPORTS.find(({ value }) => value === form.transportType)!;
  return (
    <>
      <Field label={t('mcpName')}>
        <TextInput data-autofocus value={form.name} onChange={event => onChange({ name: event.target.value })} />
      </Field>
      <Field label={t('mcpDescription')}>
        <TextArea
          rows={2}
          className="min-h-0!"
          value={form.description}
          onChange={event => onChange({ description: event.target.value })}
        />
      </Field>
      <div className="flex flex-col gap-1.5">
        <span className="font-medium">{t('mcpTransport')}</span>
        <div className="flex flex-wrap items-center gap-3">
          <SegmentedChoice<McpTransportType>
            label={t('mcpTransport')}
            value={form.transportType}
            options={[...TRANSPORTS]}
            onChange={transportType => onChange({ transportType })}
          />
          <span className="text-small text-text-muted">{t(hint)}</span>
        </div>
      </div>
      {form.transportType === 'stdio' ? (
        <>
          <Field label={t('mcpCommand')}>
            <TextInput
              value={form.command}
              placeholder="npx"
              className="font-mono text-code"
              onChange={event => onChange({ command: event.target.value })}
            />
          </Field>
          <Field label={t('mcpArguments')} hint={t('mcpArgumentsHint')}>
            <TextArea
              rows={3}
              spellCheck={false}
              value={form.args}
              className="font-mono text-code"
              onChange={event => onChange({ args: event.target.value })}
            />
          </Field>
          <RowsField
            label={t('mcpEnvironment')}
            rows={form.env}
            marksMissing={marksMissing}
            onChange={env => onChange({ env })}
          />
        </>
      ) : (
        <>
          <Field label={t('mcpUrl')}>
            <TextInput
              value={form.url}
              placeholder="https://example.com/mcp"
              className="font-mono text-code"
              onChange={event => onChange({ url: event.target.value })}
            />
          </Field>
          <RowsField
            label={t('mcpHeaders')}
            hint={t('mcpHeadersHint')}
            rows={form.headers}
            onChange={headers => onChange({ headers })}
          />
        </>
      )}
    </>
  );
}
