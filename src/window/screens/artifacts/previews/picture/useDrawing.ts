/*
 * Loads markup as a picture and looks after the blob address that the picture holds, until another
 * replaces it or the component goes.
 */
import { useCallback, useEffect } from 'react';
import { type Loaded, useLoaded } from '../frame/useLoaded';
import { loadDrawing, type Picture } from './pictures';

/** The drawing whose markup a function makes, as a picture. */
export function useDrawing(makeMarkup: () => Promise<string>, version?: unknown): Loaded<Picture> {
  const load = useCallback(
    async (signal: AbortSignal) => {
      const picture = await loadDrawing(await makeMarkup());
      // An aborted load is cleaned up here, since the effect below revokes only addresses that
      // arrived as data.
      if (signal.aborted) URL.revokeObjectURL(picture.src);
      return picture;
    },
    [makeMarkup],
  );
  const drawing = useLoaded(load, version);
  const src = drawing.data?.src;
  useEffect(
    () => () => {
      if (src) URL.revokeObjectURL(src);
    },
    [src],
  );
  return drawing;
}
