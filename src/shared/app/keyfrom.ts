/** The install source: the distribution channel that a copy of the application came from. */

export const DefaultKeyfrom = { Official: 'official' } as const;

export const KeyfromStoreKey = { Attribution: 'keyfrom.attribution.v1' } as const;

/** Names the install source in development runs. */
export const KeyfromEnv = { Keyfrom: 'KEYFROM' } as const;

/** The build's own install source, inside the application's resources. */
export const KeyfromBuildResource = { Directory: 'keyfrom', Filename: 'keyfrom.json' } as const;

export interface KeyfromAttribution {
  firstKeyfrom: string;
  latestKeyfrom: string;
  updatedAt: number;
}
