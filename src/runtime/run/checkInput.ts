import { isRecord, parseJson } from '@shared/json';
import { Ajv, type ValidateFunction } from 'ajv';

type Schema = Record<string, unknown>;

const ajv = new Ajv({ strict: false, validateSchema: false, logger: false, addUsedSchema: false });
/** By the schema's text: tools are made afresh for every run. */
const checks = new Map<string, ValidateFunction | undefined>();

function checkFor(schema: Schema): ValidateFunction | undefined {
  const text = JSON.stringify(schema);
  if (!checks.has(text)) checks.set(text, compile(schema));
  return checks.get(text);
}

/** A schema that cannot be read is its tool's own affair. */
function compile({ $schema, $id, ...schema }: Schema): ValidateFunction | undefined {
  try {
    return ajv.compile(schema);
  } catch {
    return undefined;
  }
}

/** The input as it was meant, where that is right; else as it is. */
export function meantInput(schema: Schema, input: Record<string, unknown>): Record<string, unknown> {
  const check = checkFor(schema);
  if (!check || check(input)) return input;
  const meant = meantValue(schema, input);
  return isRecord(meant) && check(meant) ? meant : input;
}

/** Models write null for what they leave out, lists and numbers as text, and one thing in place of a list of one. */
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

/** What is wrong with a tool's input, in words that name the field. */
export function inputProblem(schema: Schema, input: unknown): string | undefined {
  const check = checkFor(schema);
  if (!check || check(input)) return undefined;
  const { instancePath, message, params } = check.errors![0]!;
  const field = instancePath.slice(1).replaceAll('/', '.') || 'it';
  const choices = params.allowedValues ? ` (${params.allowedValues.join(', ')})` : '';
  return `${field} ${message}${choices}`;
}
