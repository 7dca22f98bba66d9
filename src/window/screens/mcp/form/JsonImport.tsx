/*
 * Provides the JSON way of adding servers: a text field, and a reader that turns its text into
 * server inputs or a translated error. The reader leaves parsing to parseMcpServersJson and adds
 * the check against names already in use. Callers tell the two results apart by type, as an error
 * is a string.
 */
import type { McpServerInput } from '@shared/mcp/records';
import { t } from '@window/services/i18n';
import { McpJsonImportErrorCode, type McpJsonImportResult, parseMcpServersJson } from '@window/services/mcp';
import { Field, TextArea } from '@window/widgets';

/**
 * Shown only as the placeholder. It covers both kinds of server, one started by a command and one
 * reached by URL.
 */
const MCP_JSON_EXAMPLE = `{
  "mcpServers": {
    "my-server": {
      "command": "npx",
      "args": ["-y", "my-mcp-server"],
      "env": { "API_KEY": "your-key" }
    },
    "remote-server": {
      "type": "http",
      "url": "https://example.com/mcp"
    }
  }
}`;

export function JsonField({ value, onChange }: { value: string; onChange(text: string): void }) {
  return (
    <Field label={t('mcpJson')} hint={t('mcpJsonHint')}>
      <TextArea
        data-autofocus
        rows={14}
        spellCheck={false}
        value={value}
        placeholder={MCP_JSON_EXAMPLE}
        className="font-mono text-code"
        onChange={event => onChange(event.target.value)}
      />
    </Field>
  );
}

/** Returns the servers, or says why there are none to add. */
export function readServers(text: string, takenNames: string[]): McpServerInput[] | string {
  const result = parseMcpServersJson(text);
  if (!result.ok) return describeFailure(result);
  // One taken name rejects the whole import, so no part of it is added. With "a" taken, importing
  // "a" and "b" returns an error naming "a". The comparison is exact, including case.
  const conflicts = result.servers.map(({ name }) => name).filter(name => takenNames.includes(name));
  return conflicts.length > 0 ? t('mcpJsonNameConflict', { name: conflicts.join(', ') }) : result.servers;
}

/**
 * The detail fills the name placeholder of the messages. Codes without a case of their own are
 * reported as an invalid entry.
 */
function describeFailure({ code, detail: name = '' }: Extract<McpJsonImportResult, { ok: false }>): string {
  switch (code) {
    case McpJsonImportErrorCode.InvalidJson:
      return t('mcpJsonInvalid');
    case McpJsonImportErrorCode.NoServers:
      return t('mcpJsonNoServers');
    case McpJsonImportErrorCode.MissingName:
      return t('mcpJsonMissingName');
    case McpJsonImportErrorCode.DuplicateName:
      return t('mcpJsonDuplicateName', { name });
    default:
      return t('mcpJsonEntryInvalid', { name });
  }
}
