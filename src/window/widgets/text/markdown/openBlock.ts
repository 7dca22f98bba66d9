import { createContext } from 'react';

/** Whether what is drawn may still grow: it is the last block of an answer that is being written. */
export const OpenBlock = createContext(false);
