import { isRecord, parseJson } from '@shared/json';
import { Ajv, type ValidateFunction } from 'ajv';

type Schema = Record<string, unknown>;

const ajv = new Ajv({ strict: false, validateSchema: false, logger: false, addUsedSchema: false });
/** The key is the schema's text, because the tools are rebuilt for every run. */
const checks = new Map<string, ValidateFunction | undefined>();

function checkFor(schema: Schema): ValidateFunction | undefined {
  const text = JSON.stringify(schema);
  if (!checks.has(text)) checks.set(text, compile(schema));
  return checks.get(text);
}

/** With an invalid schema the tool has to check its input itself. */
function compile({ $schema, $id, ...schema }: Schema): ValidateFunction | undefined {
  try {
    return ajv.compile(schema);
  } catch {
    return undefined;
  }
}

/** Corrects typical mistakes, if the result matches the schema. Otherwise returns the input unchanged. */
export function meantInput(schema: Schema, input: Record<string, unknown>): Record<string, unknown> {
  const check = checkFor(schema);
  if (!check || check(input)) return input;
  const meant = meantValue(schema, input);
  return isRecord(meant) && check(meant) ? meant : input;
}

/**
 * Typical mistakes: null instead of a missing field, lists and numbers as text, and a single value instead of a list.
 */
function meantValue(schema: unknown, given: unknown): unknown {
  if (!isRecord(schema)) return given;
  const { type, items, properties, required } = schema;
  const parsed = typeof given === 'string' && type !== 'string' ? parseJson(given) : undefined;
  const value = parsed ?? given;
  if (type === 'array') return (Array.isArray(value) ? value : [value]).map(item => meantValue(items, item));
  if (!isRecord(value) || !isRecord(properties)) return value;
  const needed = (name: string) => Array.isArray(required) && required.includes(name);
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name, member]) => member !== null || needed(name))
      .map(([name, member]) => [name, meantValue(properties[name], member)]),
  );
}

/** Returns what is wrong with the input. Names the field. */
export function inputProblem(schema: Schema, input: unknown): string | undefined {
  const check = checkFor(schema);
  if (!check || check(input)) return undefined;
  const { instancePath, message, params } = check.errors![0]!;
  const field = instancePath.slice(1).replaceAll('/', '.') || 'it';
  const choices = params.allowedValues ? ` (${params.allowedValues.join(', ')})` : '';
  return `${field} ${message}${choices}`;
}
