/** A storage of the page. When it is full or missing, reads return null and writes do nothing. */
const lenient = (find: () => Storage) => ({
  read(key: string): string | null {
    try {
      return find().getItem(key);
    } catch {
      return null;
    }
  },

  write(key: string, value: string): void {
    try {
      find().setItem(key, value);
    } catch {
      // Losing it is harmless: only conveniences are stored here.
    }
  },
});

export const pageStorage = lenient(() => localStorage);

/** Lasts until the window is closed. */
export const sessionPageStorage = lenient(() => sessionStorage);
