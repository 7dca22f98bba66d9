/*
 * Builds the object through which callers list, apply and remove skins and hear of changes. The
 * answers are typed `unknown`, so a caller has to check their shape before using them.
 */
import { event, request } from '../bridge/define';

/**
 * The same names stand in `channels.ts` and have to stay equal.
 */
const SkinIpc = {
  GetActive: 'skin:getActive',
  List: 'skin:list',
  Apply: 'skin:apply',
  BindTheme: 'skin:bindTheme',
  Deactivate: 'skin:deactivate',
  Delete: 'skin:delete',
  Changed: 'skin:changed',
} as const;

export const skin = {
  getActive: request<[], unknown>(SkinIpc.GetActive),
  list: request<[], unknown>(SkinIpc.List),
  apply: request<[skinId: string, themeId?: string], unknown>(SkinIpc.Apply),
  bindTheme: request<[skinId: string, themeId: string], unknown>(SkinIpc.BindTheme),
  deactivate: request<[], unknown>(SkinIpc.Deactivate),
  delete: request<[skinId: string], unknown>(SkinIpc.Delete),
  onChanged: event(SkinIpc.Changed),
};
