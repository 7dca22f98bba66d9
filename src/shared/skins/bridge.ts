import { event, request } from '../bridge/define';
import { SkinIpc } from './channels';

export const skin = {
  getActive: request<[], any>(SkinIpc.GetActive),
  list: request<[], any>(SkinIpc.List),
  apply: request<[skinId: string, themeId?: string], any>(SkinIpc.Apply),
  bindTheme: request<[skinId: string, themeId: string], any>(SkinIpc.BindTheme),
  deactivate: request<[], any>(SkinIpc.Deactivate),
  delete: request<[skinId: string], any>(SkinIpc.Delete),
  onChanged: event(SkinIpc.Changed),
};
