/** An agent's id becomes a directory name and part of session keys. */
export function isValidAgentId(id: unknown): id is string {
  return typeof id === 'string' && /^[A-Za-z0-9._-]{1,64}$/.test(id) && !/^\.+$/.test(id);
}
