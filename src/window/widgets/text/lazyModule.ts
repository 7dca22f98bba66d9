import { useEffect, useReducer } from 'react';

/**
 * Part of the program that is fetched when it is first drawn; nothing until it is there. Once it is, everything that
 * uses it is drawn with it at once.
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
