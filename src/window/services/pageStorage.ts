/** The page's own storage. When it is full or missing, reads return null and writes do nothing. */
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
      // Losing it is harmless: only conveniences are stored here.
    }
  },
};
