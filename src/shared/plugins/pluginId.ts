/** A plug-in's directory is named like its id, so the id must not lead anywhere else. */
export const isPluginId = (id: unknown): id is string =>
  typeof id === 'string' && id !== '' && id !== '.' && id !== '..' && !/[\\/\0]/.test(id);

export const PLUGIN_MANIFEST = 'openclaw.plugin.json';
