/** A kit that the user has selected for a turn. Stored with the message. */
export interface KitReference {
  kind: 'kit';
  id: string;
  name?: string;
  uri: string;
  source: 'crubelai-kits';
}

/** Everything that the selected kits contain, merged. */
export interface ResolvedKitCapabilities {
  skillIds: string[];
  mcpServers: unknown[];
  connectors: unknown[];
}
