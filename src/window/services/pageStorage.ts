/** The page's own storage. It may be full or missing: reads then give null, and writes are lost. */
export const pageStorage = {
  read(key: string): string | null {
    try {
      return localStorage.getItem(key);
    } catch {
      return null;
    }
  },

  write(key: string, value: string): void {
    try {
      localStorage.setItem(key, value);
    } catch {
      // What stands here only saves a moment or remembers a habit.
    }
  },
};
