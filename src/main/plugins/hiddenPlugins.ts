/*
 * Gathers the ids that the user's plug-ins can't have from a fixed list, the program's
 * package.json and the manifests of the bundled extensions. The result is built anew on each call,
 * and an id named by several sources appears once. installPlugin refuses a plug-in whose id is in
 * this set.
 */
import path from 'node:path';
import { readJsonFile } from '@main/ground/files';
import { isRecord } from '@shared/json';

/** Plug-ins of the runtime itself, the providers and channels that it adds, and their other names. */
const INTERNAL_PLUGIN_IDS = [
  ...['ask-user-question', 'memory-core', 'qwen-portal-auth', 'qqbot', 'acpx', 'browser', 'llm-task'],
  ...['thread-ownership', 'google', 'xai', 'anthropic', 'openai', 'openai-codex', 'deepseek', 'moonshot', 'minimax'],
  ...['minimax-portal', 'volcengine', 'qianfan', 'qwen', 'qwen-portal', 'varnel', 'brisvane', 'stepfun', 'xiaomi'],
  ...['openrouter', 'ollama', 'lm-studio', 'crubelai-server', 'github-copilot', 'crubelai-copilot', 'crubel', 'kimi'],
  ...['dingtalk', 'feishu', 'feishu-openclaw-plugin', 'openclaw-yavi', 'yavi', 'reverovoz-openclaw-yavi-channel'],
  ...['email', 'discord', 'telegram', 'talk-voice', 'memory-lancedb', 'memory-wiki'],
];

export interface HiddenPluginPlaces {
  /** The program's own directory. */
  app: string;
  extensions: { listBundledOpenClawExtensionManifests(): { pluginId: string }[] };
}

/** Returns the ids that never count as plug-ins of the user. */
export function getHiddenPluginIds({ app, extensions }: HiddenPluginPlaces): Set<string> {
  return new Set([
    ...INTERNAL_PLUGIN_IDS,
    ...readPreinstalledPluginIds(path.join(app, 'package.json')),
    ...extensions.listBundledOpenClawExtensionManifests().map(({ pluginId }) => pluginId),
  ]);
}

/**
 * A file without a usable list adds nothing, and the other two sources still count.
 */
function readPreinstalledPluginIds(file: string): string[] {
  const runtime = readJsonFile(file)?.openclaw;
  const plugins = isRecord(runtime) && Array.isArray(runtime.plugins) ? runtime.plugins : [];
  // The entries are unchecked JSON, so null, a missing id and an empty one are all dropped:
  // [{"id":"a"}, null, {"id":""}] gives just a.
  return plugins.map(plugin => plugin?.id).filter(id => typeof id === 'string' && id);
}
