/** Returns what a caught value says: an error's message where it has one, else `otherwise`. */
export function errorText(error: unknown, otherwise = String(error)): string {
  return (error instanceof Error && error.message) || otherwise;
}
