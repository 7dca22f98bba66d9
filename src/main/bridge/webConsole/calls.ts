import path from 'node:path';
import { isRecord } from '@shared/json';
import { parseUrl } from '@shared/url';
import { t } from '../texts';
import { isPathWithinWorkspaceRoots } from './workspacePaths';

/** Where a call names a path: the number of the parameter, and the field if the parameter is a record. */
const PATHS = new Map<string, readonly [parameter: number, field?: string]>([
  ['cowork.startSession', [0, 'cwd']],
  ['cowork.setConfig', [0, 'workingDirectory']],
  ['agents.create', [0, 'workingDirectory']],
  ['agents.update', [1, 'workingDirectory']],
  ['dialog.readFileAsDataUrl', [0]],
  ['dialog.statFile', [0]],
  ['dialog.readTextFile', [0]],
  ['dialog.saveInlineFile', [0, 'cwd']],
  ['artifact.createPreviewSession', [0]],
  ['artifact.createOfficePreviewSession', [0]],
  ['shell.openPath', [0]],
  ['shell.showItemInFolder', [0]],
]);

/** Returns the parameters with the absolute path that was checked, so that no handler can read it as another one. */
export function checkPath(method: string, params: unknown[], getRoots: () => string[]): unknown[] {
  const [index, field] = PATHS.get(method) ?? [];
  if (index === undefined) return params;
  const param = params[index];
  const candidate = field && isRecord(param) ? param[field] : param;
  if (typeof candidate !== 'string' || !candidate.trim()) return params;

  // Trimmed again, because "/folder/link /." ends with a space once it is resolved, and handlers trim too.
  const checked = path.resolve(candidate.trim()).trim();
  if (!isPathWithinWorkspaceRoots(checked, getRoots())) {
    throw new Error(`WEB_WORKSPACE_PATH_REJECTED:${t('pathOutsideWorkspaces')}`);
  }
  return params.with(index, field ? { ...(param as object), [field]: checked } : checked);
}

/** Browsers may only send requests to the account service. `serviceUrl` is undefined if there is none. */
export function checkAddress(options: unknown, serviceUrl: string | undefined, isDevelopment: boolean): void {
  const url = isRecord(options) && typeof options.url === 'string' ? parseUrl(options.url) : undefined;
  const service = parseUrl(serviceUrl ?? '');
  const isBelow = url?.protocol === 'https:' && !!service && `.${url.hostname}`.endsWith(`.${service.hostname}`);
  // On this computer, the service has no certificate.
  const isService = isBelow || (!!service && url?.origin === service.origin);
  const isLocal = isDevelopment && ['127.0.0.1', 'localhost'].includes(url?.hostname ?? '');
  if (!isService && !isLocal) throw new Error(`WEB_API_URL_REJECTED:${t('addressNotAllowed')}`);
}
