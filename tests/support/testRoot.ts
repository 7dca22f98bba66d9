import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, vi } from 'vitest';

/** A place on the page for each test of a file, empty at its beginning and gone at its end. */
export function prepareRoot() {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  let root: Root;
  const place = {
    container: document.createElement('div'),
    draw: (element: ReactNode) => act(async () => root.render(element)),
  };
  beforeEach(() => {
    place.container = document.body.appendChild(document.createElement('div'));
    root = createRoot(place.container);
  });
  afterEach(async () => {
    await act(async () => root.unmount());
    place.container.remove();
  });
  return place;
}
