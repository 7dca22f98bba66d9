import { event, request } from '../bridge/define';
import { SkinIpc } from './channels';

export const skin = {
  getActive: request<[], unknown>(SkinIpc.GetActive),
  list: request<[], unknown>(SkinIpc.List),
  apply: request<[skinId: string, themeId?: string], unknown>(SkinIpc.Apply),
  bindTheme: request<[skinId: string, themeId: string], unknown>(SkinIpc.BindTheme),
  deactivate: request<[], unknown>(SkinIpc.Deactivate),
  delete: request<[skinId: string], unknown>(SkinIpc.Delete),
  onChanged: event(SkinIpc.Changed),
};
