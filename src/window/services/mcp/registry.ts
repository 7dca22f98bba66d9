/*
 * Defines the shape of a catalogue entry and holds the built-in entries, their categories and two
 * tests on entries. Online entries are converted to the same shape elsewhere, so code that shows
 * or installs a server can treat both alike. Most built-in entries come from a helper that fills
 * in the npx command; the last is written out because it is remote and added by sign-in. All of it
 * is constant data without state.
 */
import type { McpTransportType } from '@shared/mcp/records';
import { QICHACHA_URL } from '@shared/serviceAddresses';
import type { TextKey } from '@window/texts';

export const McpRegistryEntryKind = { Bundle: 'bundle' } as const;

/** A server that can be added from the catalogue. */
export interface McpRegistryEntry {
  /**
   * Installed servers point back to this through their registryId, so changing an id separates
   * them from their entry. For npx entries it also forms the text key: google-drive gives
   * mcpDesc_google_drive, and that text has to exist because the cast hides a missing one.
   */
  id: string;
  name: string;
  /** Absent in the online catalogue, which brings its own descriptions. */
  descriptionKey?: TextKey;
  /**
   * Filled for online entries, where a missing description becomes ''. Built-in entries use
   * descriptionKey instead.
   */
  description_zh?: string;
  description_en?: string;
  /**
   * Should equal an id in mcpCategories for built-in entries; online entries bring whatever text
   * they have.
   */
  category: string;
  transportType: McpTransportType;
  /**
   * Its meaning follows transportType: a program to start for stdio, but an address for the
   * built-in http entry.
   */
  command: string;
  defaultArgs: string[];
  /** More arguments, for the user to fill in. */
  argPlaceholders?: string[];
  /**
   * Names of environment variables, not their values.
   */
  requiredEnvKeys?: string[];
  optionalEnvKeys?: string[];
  /** Added by a sign-in, not by the form. */
  oauthProvider?: string;
  /** Stands for several servers, which are always shown together. */
  kind?: string;
  /** Its place in the online catalogue, from 1. */
  marketplacePosition?: number;
}

/** A package that npx runs. */
const packaged = (
  id: string,
  name: string,
  category: string,
  packageName: string,
  requiredEnvKeys: string[] = [],
  optionalEnvKeys: string[] = [],
): McpRegistryEntry => ({
  id,
  name,
  descriptionKey: `mcpDesc_${id.replaceAll('-', '_')}` as TextKey,
  category,
  transportType: 'stdio',
  command: 'npx',
  defaultArgs: ['-y', packageName],
  requiredEnvKeys,
  optionalEnvKeys,
});

/** The catalogue that comes with the program. */
export const mcpRegistry: readonly McpRegistryEntry[] = [
  packaged('tavily', 'Tavily', 'search', 'tavily-mcp@latest', ['TAVILY_API_KEY']),
  packaged('github', 'GitHub', 'developer', '@modelcontextprotocol/server-github', ['GITHUB_PERSONAL_ACCESS_TOKEN']),
  packaged(
    'gitlab',
    'GitLab',
    'developer',
    '@zereight/mcp-gitlab',
    ['GITLAB_PERSONAL_ACCESS_TOKEN'],
    ['GITLAB_API_URL'],
  ),
  packaged('context7', 'Context7', 'developer', '@upstash/context7-mcp@latest'),
  packaged('google-drive', 'Google Drive', 'productivity', '@modelcontextprotocol/server-gdrive', [
    'GDRIVE_CREDENTIALS_PATH',
  ]),
  packaged('gmail', 'Gmail', 'productivity', '@gongrzhe/server-gmail-autoauth-mcp', ['GMAIL_OAUTH_PATH']),
  packaged('google-calendar', 'Google Calendar', 'productivity', '@cocal/google-calendar-mcp', [
    'GOOGLE_OAUTH_CREDENTIALS',
  ]),
  packaged('notion', 'Notion', 'productivity', '@notionhq/notion-mcp-server', ['OPENAPI_MCP_HEADERS']),
  packaged('slack', 'Slack', 'productivity', '@modelcontextprotocol/server-slack', [
    'SLACK_BOT_TOKEN',
    'SLACK_TEAM_ID',
  ]),
  packaged('todoist', 'TodoList', 'productivity', 'todoist-mcp@latest', ['API_KEY']),
  packaged('playwright', 'Playwright', 'browser', '@executeautomation/playwright-mcp-server'),
  packaged('firecrawl', 'Firecrawl', 'data-api', 'firecrawl-mcp@latest', ['FIRECRAWL_API_KEY']),
  {
    id: 'qichacha',
    name: '企查查',
    descriptionKey: 'mcpDesc_qichacha',
    category: 'data-api',
    transportType: 'http',
    command: `${QICHACHA_URL}/mcp`,
    defaultArgs: ['6 servers'],
    oauthProvider: 'qichacha',
    kind: McpRegistryEntryKind.Bundle,
    marketplacePosition: 4,
  },
];

/**
 * A choice that stands for no filter; no built-in entry has it as its category.
 */
export const ALL_CATEGORIES = 'all';

/**
 * Apart from the first, these ids are compared with the category of entries, so both must be
 * spelled alike. No built-in entry uses design.
 */
export const mcpCategories: readonly { id: string; label: TextKey }[] = [
  { id: ALL_CATEGORIES, label: 'mcpCategoryAll' },
  { id: 'search', label: 'mcpCategorySearch' },
  { id: 'developer', label: 'mcpCategoryDeveloper' },
  { id: 'productivity', label: 'mcpCategoryProductivity' },
  { id: 'browser', label: 'mcpCategoryBrowser' },
  { id: 'design', label: 'mcpCategoryDesign' },
  { id: 'data-api', label: 'mcpCategoryDataApi' },
];

/**
 * Accepts undefined, so the result of a find can be passed straight in; a missing entry is no
 * bundle.
 */
export const isRegistryBundleEntry = (entry?: McpRegistryEntry) => entry?.kind === McpRegistryEntryKind.Bundle;
/**
 * Goes by the sign-in provider, not the id. An online entry with the same id does not match, since
 * the conversion does not carry oauthProvider over.
 */
export const isQichachaRegistryEntry = (entry: McpRegistryEntry) => entry.oauthProvider === 'qichacha';
