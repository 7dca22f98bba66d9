/**
 * Holds the table of IM platforms and translates between our ids and the runtime's channel names.
 * The rows go to one shared registry, whose constructor indexes them by id and by channel or
 * alias. Lists keep the table's order, while lookups use the maps. Methods that take any string
 * return undefined or false for an unknown one; those that take a typed id throw. A new platform
 * needs its id in this union and a row in the table.
 */
export type ImPlatform =
  'weixin' | 'dingtalk' | 'feishu' | 'wecom' | 'qq' | 'yavi' | 'penqua-bee' | 'tuvo' | 'telegram' | 'discord' | 'email';

export type ImPlatformRegion = 'china' | 'global';

export interface ImPlatformDefinition {
  /** Our name for the platform in settings, stores and texts. */
  id: ImPlatform;
  label: string;
  region: ImPlatformRegion;
  /** The runtime's name for it. */
  channel: string;
  /** Other names the runtime uses. */
  channelAliases: readonly string[];
  logo: string;
  /** Empty without a guide. */
  guideUrl: string;
}

/**
 * The texts are matched by position: `channel` and `logo` are both plain strings, so swapping them
 * still compiles.
 */
const platform = (
  id: ImPlatform,
  label: string,
  region: ImPlatformRegion,
  channel: string,
  logo: string,
  channelAliases: readonly string[] = [],
): ImPlatformDefinition => ({ id, label, region, channel, channelAliases, logo, guideUrl: '' });

/** In display order. */
const DEFINITIONS: readonly ImPlatformDefinition[] = [
  platform('weixin', 'WeChat', 'china', 'openclaw-weixin', 'weixin.png'),
  platform('dingtalk', 'DingTalk', 'china', 'dingtalk-connector', 'dingding.png', ['dingtalk']),
  platform('feishu', 'Feishu', 'china', 'feishu', 'feishu.png'),
  platform('wecom', 'WeCom', 'china', 'wecom', 'wecom.png', ['wecom-openclaw-plugin']),
  platform('qq', 'QQ', 'china', 'qqbot', 'qq_bot.jpeg'),
  platform('yavi', 'Yavi', 'china', 'yavi', 'yavi.png'),
  platform('penqua-bee', 'Penqua Bee', 'china', 'penqua-bee', 'penqua-bee.png'),
  platform('tuvo', 'Tuvo', 'china', 'moltbot-tuvo', 'tuvo.png', ['tuvo']),
  platform('telegram', 'Telegram', 'global', 'telegram', 'telegram.svg'),
  platform('discord', 'Discord', 'global', 'discord', 'discord.svg'),
  platform('email', 'Email', 'china', 'email', 'email.svg', ['sorvex', 'sorvex-email']),
];

class PlatformRegistryImpl {
  private readonly byId = new Map<string, ImPlatformDefinition>();
  /**
   * One platform can have several keys here: `dingtalk-connector` and `dingtalk` lead to the same
   * definition.
   */
  private readonly byChannel = new Map<string, ImPlatformDefinition>();

  constructor(private readonly definitions: readonly ImPlatformDefinition[]) {
    for (const definition of definitions) {
      this.byId.set(definition.id, definition);
      // A repeated channel or alias would silently replace the earlier platform's entry, so these
      // names must be unique across the table.
      for (const channel of [definition.channel, ...definition.channelAliases]) this.byChannel.set(channel, definition);
    }
  }

  get platforms(): ImPlatform[] {
    return this.definitions.map(definition => definition.id);
  }

  platformsByRegion(region: ImPlatformRegion): ImPlatform[] {
    return this.definitions.filter(definition => definition.region === region).map(definition => definition.id);
  }

  get(id: string): ImPlatformDefinition | undefined {
    return this.byId.get(id);
  }

  logo(id: ImPlatform): string {
    return this.known(id).logo;
  }

  guideUrl(id: ImPlatform): string {
    return this.known(id).guideUrl;
  }

  channelOf(id: ImPlatform): string {
    return this.known(id).channel;
  }

  /**
   * Together with `channelOf` this turns an alias into the main name: `dingtalk` gives the id
   * `dingtalk`, whose channel is `dingtalk-connector`.
   */
  platformOfChannel(channel: string): ImPlatform | undefined {
    return this.byChannel.get(channel)?.id;
  }

  /**
   * False for an id that is not also a channel or alias, such as `qq`, but true for `feishu`.
   */
  isIMChannel(channel: string): boolean {
    return this.byChannel.has(channel);
  }

  /** Returns the platforms that a scheduled task can send its result to. */
  channelOptions(): { value: string; label: string }[] {
    return this.definitions.map(({ channel, label }) => ({ value: channel, label }));
  }

  /**
   * The parameter type excludes unknown ids only at compile time. A cast value can still arrive
   * here, and it throws rather than passing undefined on.
   */
  private known(id: ImPlatform): ImPlatformDefinition {
    const definition = this.byId.get(id);
    if (!definition) throw new Error(`Unknown IM platform "${id}".`);
    return definition;
  }
}

export const PlatformRegistry = new PlatformRegistryImpl(DEFINITIONS);
