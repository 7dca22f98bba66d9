/*
 * Adapts the tools and the tool choice of a request, in place, to what a provider accepts. The
 * filter for OpenAI and the sanitizer for Gemini check the provider themselves and leave other
 * requests alone, while convertToolChoice goes only by the form of the choice. Tools are read in
 * both forms, with their fields at the top or inside "function".
 */
import { isRecord, recordOf } from '@shared/json';
import { ProviderName } from '@shared/providers';
import { GEMINI_HOST } from '@shared/providers/modelUrls';
import { type Fields, toArray, toText } from '../convert/fields';

const SKILL_TOOL = 'skill';

/**
 * Works for tools and for a tool choice alike. Case and outer spaces don't count, so { function: {
 * name: ' Skill ' } } gives "skill".
 */
const nameOf = (tool: unknown) => {
  const { name, function: inside } = recordOf(tool);
  return (toText(name) || toText(recordOf(inside).name)).trim().toLowerCase();
};

/** OpenAI's models use skills through the tools for files. */
export function filterOpenAIToolsForProvider(request: Fields, provider: string | undefined): void {
  const tools = toArray(request.tools);
  if (provider !== ProviderName.OpenAI || !tools.some(tool => nameOf(tool) === SKILL_TOOL)) return;
  request.tools = tools.filter(tool => nameOf(tool) !== SKILL_TOOL);
  // A choice that still named the removed tool would point to nothing in the list.
  if (nameOf(request.tool_choice) === SKILL_TOOL) request.tool_choice = 'auto';
}

/**
 * The address counts too, because a custom provider can lead to Gemini under another name.
 */
export const isGeminiProvider = (provider: string | undefined, baseURL: string) =>
  provider === ProviderName.Gemini || baseURL.includes(GEMINI_HOST);

/** Gemini refuses tools whose schemas contain any of these. */
const GEMINI_UNSUPPORTED_SCHEMA_KEYS: ReadonlySet<string> = new Set([
  '$schema',
  '$id',
  '$ref',
  '$defs',
  '$comment',
  'definitions',
  'additionalProperties',
  'patternProperties',
  'propertyNames',
  'unevaluatedProperties',
  'unevaluatedItems',
  'exclusiveMinimum',
  'exclusiveMaximum',
  'multipleOf',
  'uniqueItems',
  'contains',
  'const',
  'allOf',
  'oneOf',
  'not',
  'if',
  'then',
  'else',
  'dependentRequired',
  'dependentSchemas',
  'examples',
  'deprecated',
  'readOnly',
  'writeOnly',
]);

export function sanitizeToolsForGemini(request: Fields, provider: string | undefined, baseURL: string): void {
  if (!isGeminiProvider(provider, baseURL)) return;
  for (const tool of toArray(request.tools)) {
    // The parameters are replaced wherever they are found, on the tool itself or in its
    // "function".
    for (const holder of [tool, recordOf(tool).function]) {
      if (isRecord(holder) && holder.parameters !== undefined) {
        holder.parameters = sanitizeSchemaForGemini(holder.parameters);
      }
    }
  }
}

/**
 * Builds a new schema and leaves the given one as it was. Lists such as that of "anyOf" are
 * cleaned element by element, and plain values are returned as they are.
 */
export function sanitizeSchemaForGemini(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(sanitizeSchemaForGemini);
  if (!isRecord(schema)) return schema;
  // A refused key goes together with everything below it, so { type: 'string', const: 'x' }
  // becomes { type: 'string' }.
  const supported = Object.entries(schema).filter(([key]) => !GEMINI_UNSUPPORTED_SCHEMA_KEYS.has(key));
  return Object.fromEntries(
    supported.map(([key, value]) => [key, key === 'properties' ? sanitizeEach(value) : sanitizeSchemaForGemini(value)]),
  );
}

/** The keys of properties are names that the tool has chosen, such as "contains". */
const sanitizeEach = (properties: unknown): unknown =>
  isRecord(properties)
    ? Object.fromEntries(Object.entries(properties).map(([name, schema]) => [name, sanitizeSchemaForGemini(schema)]))
    : properties;

/** Replaces the choice of the Messages API by the one of chat completions. */
export function convertToolChoice(request: Fields): void {
  const choice = request.tool_choice;
  // A plain string such as "auto" already has the form of chat completions. An object whose type
  // matches none of the cases below also stays as it is.
  if (!isRecord(choice)) return;
  const { type, name } = choice;
  if (type === 'any') request.tool_choice = 'required';
  else if (type === 'tool') request.tool_choice = { type: 'function', function: { name } };
  else if (type === 'auto' || type === 'none') request.tool_choice = type;
}
