/**
 * A tool's schema as every provider takes it: one that any of them refuses would end every run. At the top they want
 * plain properties, even where there are none; what else a server asks for there, it checks itself.
 */
export function toolSchema({ $schema, anyOf, oneOf, allOf, not, ...schema }: Record<string, unknown>) {
  return { ...schema, type: 'object', properties: schema.properties ?? {} };
}
