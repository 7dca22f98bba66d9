/** Look of the small controls along the composer's lower edge. Each control adds its height and colour. */
export const COMPOSER_CONTROL =
  'inline-flex items-center gap-1.5 rounded-lg px-2 text-small whitespace-nowrap transition-colors hover:bg-surface-hover disabled:pointer-events-none disabled:opacity-45 aria-expanded:bg-surface-hover';
