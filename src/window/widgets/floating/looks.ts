/** Menus, lists and panels that hang from a control look alike. They lie above dialogs. */
export const FLOATING_PANEL =
  'z-60 overflow-hidden rounded-lg bg-surface-raised p-1 shadow-floating outline-none animate-grow';

export const FLOATING_ITEM =
  'flex h-8 items-center gap-2 rounded-md px-2 outline-none select-none data-disabled:opacity-45 data-highlighted:bg-surface-hover';
