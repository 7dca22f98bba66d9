/** A selected kit, as a turn carries it and the user message keeps it. */
export interface KitReference {
  kind: 'kit';
  id: string;
  name?: string;
  uri: string;
  source: 'crubelai-kits';
}

/** The union of what the selected installed kits bring. */
export interface ResolvedKitCapabilities {
  skillIds: string[];
  mcpServers: unknown[];
  connectors: unknown[];
}
