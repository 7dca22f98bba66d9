import { useEffect, useReducer } from 'react';

/**
 * Loads a module when a component first needs it and returns nothing until then. Components drawn later get it at once.
 */
export function lazyModule<Module>(load: () => Promise<Module>): () => Module | undefined {
  let loaded: Module | undefined;
  let loading: Promise<void> | undefined;
  const fetch = () => {
    loading ??= load()
      .then(module => {
        loaded = module;
      })
      .catch(error => {
        loading = undefined;
        console.error('Failed to load a part of the window:', error);
      });
    return loading;
  };

  return () => {
    const [, redraw] = useReducer((count: number) => count + 1, 0);
    useEffect(() => {
      if (loaded) return;
      let isGone = false;
      fetch().then(() => !isGone && redraw());
      return () => {
        isGone = true;
      };
    }, []);
    return loaded;
  };
}
