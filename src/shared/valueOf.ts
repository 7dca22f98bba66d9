/** The values of a constant table, as a type. */
export type ValueOf<Table> = Table[keyof Table];

/** Whether a value is one of the table's values, exactly. */
export function isValueOf<Table extends Record<string, unknown>>(
  table: Table,
  value: unknown,
): value is ValueOf<Table> {
  return Object.values(table).includes(value);
}
