/**
 * Shared by local and external links, so that they look alike.
 */
export const LINK_LOOK = 'text-primary underline decoration-primary/35 underline-offset-2 hover:decoration-primary';
