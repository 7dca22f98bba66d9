/*
 * Builds the objects through which callers reach the sharing functions: HTML shares, local web
 * services, Node deployments and sites. A member joins a channel name from `channels.ts` with the
 * tuple of its arguments and the type of its answer. The types are gone at run time, so nothing
 * here checks what is sent or received. The objects hold no state.
 */
import { request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import { HtmlShareIpc, LocalWebServicesIpc, ShareDeploymentIpc, SiteIpc } from './channels';

/**
 * The fields of a successful answer are unknown to the compiler, so callers have to check or
 * narrow a field before they use it.
 */
type Answer = IpcResult<Record<string, unknown>>;
/**
 * Accepts an object with any fields, so a misspelt or missing one still compiles.
 */
type Input = Record<string, unknown>;

/**
 * Create, update and get exist twice, for an HTML file and for an artifact file. Status and access
 * mode have one call for both kinds.
 */
export const htmlShare = {
  createFromHtmlFile: request<[input: Input], Answer>(HtmlShareIpc.CreateFromHtmlFile),
  updateFromHtmlFile: request<[input: Input], Answer>(HtmlShareIpc.UpdateFromHtmlFile),
  getByHtmlFile: request<[input: Input], Answer>(HtmlShareIpc.GetByHtmlFile),
  createFromArtifactFile: request<[input: Input], Answer>(HtmlShareIpc.CreateFromArtifactFile),
  updateFromArtifactFile: request<[input: Input], Answer>(HtmlShareIpc.UpdateFromArtifactFile),
  getByArtifactFile: request<[input: Input], Answer>(HtmlShareIpc.GetByArtifactFile),
  updateStatus: request<[input: Input], Answer>(HtmlShareIpc.UpdateStatus),
  updateAccessMode: request<[input: Input], Answer>(HtmlShareIpc.UpdateAccessMode),
};

export const localWebServices = {
  list: request<[], Answer>(LocalWebServicesIpc.List),
};

/**
 * `get` and `getPersistence` take the bare id of a deployment, the other calls an object.
 */
export const shareDeployment = {
  detectProjectCandidates: request<[input: Input], Answer>(ShareDeploymentIpc.DetectProjectCandidates),
  analyzeProjectDirectory: request<[input: Input], Answer>(ShareDeploymentIpc.AnalyzeProjectDirectory),
  selectPersistencePath: request<[input: Input], Answer>(ShareDeploymentIpc.SelectPersistencePath),
  createNodeDeployment: request<[input: Input], Answer>(ShareDeploymentIpc.CreateNodeDeployment),
  get: request<[deploymentId: string], Answer>(ShareDeploymentIpc.Get),
  getByLocalService: request<[input: Input], Answer>(ShareDeploymentIpc.GetByLocalService),
  getPersistence: request<[deploymentId: string], Answer>(ShareDeploymentIpc.GetPersistence),
  downloadPersistenceArchive: request<[input: Input], Answer>(ShareDeploymentIpc.DownloadPersistenceArchive),
};

/**
 * `accessMode` and `status` are plain strings here, so the compiler doesn't catch a wrong value.
 */
export const sites = {
  list: request<[options?: Input], Answer>(SiteIpc.List),
  get: request<[shareId: string], Answer>(SiteIpc.Get),
  updateTitle: request<[input: { shareId: string; title: string }], Answer>(SiteIpc.UpdateTitle),
  updateAccessMode: request<[input: { shareId: string; accessMode: string }], Answer>(SiteIpc.UpdateAccessMode),
  updateAccessStatus: request<[input: { shareId: string; status: string }], Answer>(SiteIpc.UpdateAccessStatus),
  delete: request<[shareId: string], Answer>(SiteIpc.Delete),
  getAnalytics: request<[shareId: string, options?: Input], Answer>(SiteIpc.GetAnalytics),
  getDeploymentQuota: request<[options?: Input], Answer>(SiteIpc.GetDeploymentQuota),
};
