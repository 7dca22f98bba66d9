/*
 * Describes the desktop control kit in two forms: as an entry of the catalogue and as the record
 * of an installed kit. Both take their id, version and servers from the same constants, so they
 * can't disagree within one build. The address, hash and size of the bundle come from
 * `serviceAddresses` and belong together: a new bundle needs all of them to match.
 */
import type { InstalledKitRecord, KitSkill, MarketplaceKit } from '../kits/records';
import {
  COMPUTER_USE_KIT_BUNDLE_SHA256,
  COMPUTER_USE_KIT_BUNDLE_SIZE_BYTES,
  COMPUTER_USE_KIT_BUNDLE_URL,
  COMPUTER_USE_KIT_ICON_URL,
} from '../serviceAddresses';

export const COMPUTER_USE_KIT_ID = 'computer-use';
export const COMPUTER_USE_SKILL_ID = 'computer-use';
/**
 * Copied into the installed record when it is built, so an existing record keeps its old number
 * after this one is raised.
 */
export const COMPUTER_USE_VERSION = '1.0.7';

/**
 * The catalogue entry and each installed record refer to this same array. Changing it in place
 * would change them all.
 */
const MCP_SERVERS = [
  { id: 'computer-use', name: 'Computer Use', description: 'Built-in local Windows desktop control MCP server.' },
];

/** The kit in the catalogue. */
export const COMPUTER_USE_KIT: MarketplaceKit = {
  id: COMPUTER_USE_KIT_ID,
  name: { en: 'Computer Use', zh: '电脑操作' },
  description: {
    en: 'Control local Windows desktop applications with screenshots, accessibility text, clicks, typing, scrolling, and app launching.',
    zh: '通过截图、可访问性文本、点击、输入、滚动和应用启动来操作本地 Windows 桌面应用。',
  },
  icon: COMPUTER_USE_KIT_ICON_URL,
  author: 'Kelvra Vorlo 科技',
  version: COMPUTER_USE_VERSION,
  tryAsking: [
    { en: 'Open Notepad and type a short note', zh: '打开记事本并输入一段简短笔记' },
    { en: 'List the desktop applications I can control', zh: '列出可以操作的桌面应用' },
  ],
  skills: {
    bundle: COMPUTER_USE_KIT_BUNDLE_URL,
    bundleSha256: COMPUTER_USE_KIT_BUNDLE_SHA256,
    bundleSizeBytes: COMPUTER_USE_KIT_BUNDLE_SIZE_BYTES,
    list: [
      {
        id: COMPUTER_USE_SKILL_ID,
        name: { en: 'Computer Use', zh: '电脑操作' },
        description: {
          en: 'Use Kelvra Vorlo Code Computer Use tools to inspect and control Windows desktop applications.',
          zh: '使用 Kelvra Vorlo Code 电脑操作工具检查和操作 Windows 桌面应用。',
        },
      },
    ],
  },
  mcpServers: MCP_SERVERS,
  connectors: [],
};

/**
 * The time is taken at the call, in milliseconds. Empty metadata leaves the key out, because
 * spreading `false` adds nothing.
 */
export const buildInstalledComputerUseKitRecord = (
  skillIds: string[],
  metadata: Record<string, KitSkill>,
): InstalledKitRecord => ({
  id: COMPUTER_USE_KIT_ID,
  version: COMPUTER_USE_VERSION,
  installedAt: Date.now(),
  skills: { skillIds, ...(Object.keys(metadata).length > 0 && { metadata }) },
  mcpServers: MCP_SERVERS,
  connectors: [],
});
