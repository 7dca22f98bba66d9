/** In development the window's page comes from a server that rebuilds it with each change. */
export const developmentUrl = (): string | undefined => process.env.CRUBELAI_DEV_SERVER_URL || undefined;
