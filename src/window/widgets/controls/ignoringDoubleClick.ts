import type { MouseEvent } from 'react';

/**
 * For a button that takes the place of the one just clicked: "Stop" after "Send", or that of the next row after "Delete".
 * The second click of a double click was not meant for it.
 */
export const ignoringDoubleClick = (act: () => void) => (event: MouseEvent) => {
  if (event.detail !== 2) act();
};
