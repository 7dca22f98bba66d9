import { Ajv, type ValidateFunction } from 'ajv';

const ajv = new Ajv({ strict: false, validateSchema: false, logger: false, addUsedSchema: false });
/** By the schema's text: tools are made afresh for every run. */
const checks = new Map<string, ValidateFunction | undefined>();

function checkFor(schema: Record<string, unknown>): ValidateFunction | undefined {
  const text = JSON.stringify(schema);
  if (!checks.has(text)) checks.set(text, compile(schema));
  return checks.get(text);
}

/** A schema that cannot be read is its tool's own affair. */
function compile({ $schema, $id, ...schema }: Record<string, unknown>): ValidateFunction | undefined {
  try {
    return ajv.compile(schema);
  } catch {
    return undefined;
  }
}

/** What is wrong with a tool's input, in words that name the field. */
export function inputProblem(schema: Record<string, unknown>, input: unknown): string | undefined {
  const check = checkFor(schema);
  if (!check || check(input)) return undefined;
  const { instancePath, message, params } = check.errors![0]!;
  const field = instancePath.slice(1).replaceAll('/', '.') || 'it';
  const choices = params.allowedValues ? ` (${params.allowedValues.join(', ')})` : '';
  return `${field} ${message}${choices}`;
}
