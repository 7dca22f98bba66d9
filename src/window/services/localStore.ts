/** The main process's key-value store. */
export const localStore = {
  /** Returns the stored value, or null when it is missing, empty or false. */
  async getItem<Value>(key: string): Promise<Value | null> {
    try {
      return (await readItem<Value>(key)) || null;
    } catch (error) {
      console.error('Failed to get item from store:', error);
      return null;
    }
  },

  async setItem(key: string, value: unknown): Promise<void> {
    try {
      await window.desktopBridge.store.set(key, value);
    } catch (error) {
      console.error('Failed to set item in store:', error);
      throw error;
    }
  },

  async removeItem(key: string): Promise<void> {
    try {
      await window.desktopBridge.store.remove(key);
    } catch (error) {
      console.error('Failed to remove item from store:', error);
      throw error;
    }
  },
};

/** For readers that must tell a failed read from a missing value. */
export async function readItem<Value>(key: string): Promise<Value | null | undefined> {
  return (await window.desktopBridge.store.get(key)) as Value | null | undefined;
}
