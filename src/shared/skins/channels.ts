/**
 * Names the channels for skins, with the same values as in the skins' `bridge.ts`.
 */
export const SkinIpc = {
  GetActive: 'skin:getActive',
  List: 'skin:list',
  Apply: 'skin:apply',
  BindTheme: 'skin:bindTheme',
  Deactivate: 'skin:deactivate',
  Delete: 'skin:delete',
  Changed: 'skin:changed',
} as const;
