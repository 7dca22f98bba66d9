/*
 * Turns a stored provider model into editable form state and back, checking the input on the way.
 * openModelForm or emptyModelForm gives the starting state, typeModelId updates it while the id is
 * typed, buildModel yields either a finished model or an error text, and putModel places that
 * model in the provider's list. The functions share no state and hand back new objects or arrays.
 * What links the steps is editedId: it must stay the id that the model had when the form was
 * opened, because buildModel and putModel use it to find the old entry.
 */
import type { ProviderConfig, ProviderModel } from '@shared/app/appConfig';
import { isRecord, parseJson } from '@shared/json';
import {
  ApiFormat,
  applyModelRuntimeProfileMetadata,
  findKimiK3ReservedCustomParamKeys,
  OpenClawApi,
  ProviderName,
  ProviderRegistry,
  resolveModelRuntimeProfile,
} from '@shared/providers';
import { t } from '@window/services/i18n';
import { getEffectiveApiFormat } from '@window/services/providers/apiFormat';
import { isCustomProvider } from '@window/services/providers/keys';
import { hasEquivalentProviderModelId } from '@window/services/providers/modelEntries';
import type { TextKey } from '@window/texts';

export interface ModelForm {
  /** The model being edited; absent for a new one. */
  editedId?: string;
  id: string;
  name: string;
  supportsImage: boolean;
  supportsThinking: boolean;
  contextWindow?: number;
  /** Text of a JSON object, or empty. */
  customParams: string;
}

export const emptyModelForm: ModelForm = {
  id: '',
  name: '',
  supportsImage: false,
  supportsThinking: false,
  customParams: '',
};

export function openModelForm({ id, name, customParams, ...model }: ProviderModel): ModelForm {
  // An empty object counts as no parameters, so the field opens blank instead of showing a pair of
  // braces.
  const hasParams = customParams && Object.keys(customParams).length > 0;
  return {
    editedId: id,
    id,
    name,
    supportsImage: model.supportsImage === true,
    supportsThinking: model.supportsThinking === true,
    contextWindow: model.contextWindow,
    customParams: hasParams ? JSON.stringify(customParams, null, 2) : '',
  };
}

/** The name follows the id until the user gives it one of its own. */
export function typeModelId(form: ModelForm, id: string): ModelForm {
  // Compares with the id from before this keystroke. With id and name both "a", typing "ab"
  // changes both; with the name "Mine" only the id changes.
  const follows = !form.name || form.name === form.id;
  return { ...form, id, name: follows ? id : form.name };
}

/** Local models are identified by their id alone. */
const NAMED_BY_ID: Partial<Record<string, TextKey>> = {
  [ProviderName.Ollama]: 'ollamaModelNameRequired',
  [ProviderName.LmStudio]: 'lmStudioModelNameRequired',
};

/** Returns the model that the form describes, or an error text. */
export function buildModel(
  key: string,
  provider: ProviderConfig,
  form: ModelForm,
): { model: ProviderModel } | { error: string } {
  const id = form.id.trim();
  const name = form.name.trim();
  const idRequired = NAMED_BY_ID[key];
  // A provider in NAMED_BY_ID may leave the name blank, and the id fills it in below. The others
  // need both, and input of spaces alone counts as blank.
  if (!id || !(name || idRequired)) return { error: t(idRequired ?? 'modelNameAndIdRequired') };
  const models = provider.models ?? [];
  if (hasEquivalentProviderModelId(models, id, form.editedId)) return { error: t('modelIdExists') };

  const customParams = form.customParams.trim() ? parseJson(form.customParams) : {};
  if (!isRecord(customParams)) return { error: t('customParamsInvalidJson') };
  const speaksOpenAI = getEffectiveApiFormat(key, provider.apiFormat) === ApiFormat.OpenAI;
  const profile = resolveModelRuntimeProfile({
    source: isCustomProvider(key) ? 'custom' : 'built-in',
    providerId: key,
    modelId: id,
    api: speaksOpenAI ? OpenClawApi.OpenAICompletions : OpenClawApi.AnthropicMessages,
  });
  // The reserved keys matter only if a runtime profile was found; for other models the same keys
  // are accepted.
  const reserved = profile ? findKimiK3ReservedCustomParamKeys(customParams) : [];
  if (reserved.length > 0) return { error: t('kimiK3CustomParamsConflict', { keys: reserved.join(', ') }) };

  // The form has no fields for video support and maxTokens, so their stored values are read from
  // the old entry. For a new model this is undefined.
  const edited = models.find(model => model.id === form.editedId);
  const abilities = applyModelRuntimeProfileMetadata(
    {
      supportsImage: ProviderRegistry.resolveModelSupportsImage(key, id, form.supportsImage),
      supportsVideo: ProviderRegistry.resolveModelSupportsVideo(key, id, edited?.supportsVideo),
      supportsThinking: ProviderRegistry.resolveModelSupportsThinking(key, id, form.supportsThinking),
      contextWindow: form.contextWindow,
      maxTokens: ProviderRegistry.resolveModelMaxTokens(key, id, edited?.maxTokens),
    },
    profile,
  );
  // Only the fields listed here reach the stored model, so a new one must be added here to survive
  // an edit. False flags, a limit of 0 and empty parameters are left out, while supportsImage is
  // written even when false.
  return {
    model: {
      id,
      name: name || id,
      supportsImage: abilities.supportsImage ?? false,
      ...(abilities.supportsThinking && { supportsThinking: true }),
      ...(abilities.contextWindow && { contextWindow: abilities.contextWindow }),
      ...(abilities.supportsVideo && { supportsVideo: true }),
      ...(abilities.maxTokens && { maxTokens: abilities.maxTokens }),
      ...(Object.keys(customParams).length > 0 && { customParams }),
    },
  };
}

/** An edited model keeps its place, a new one comes last. */
export function putModel(models: readonly ProviderModel[] = [], model: ProviderModel, editedId?: string) {
  // Without an editedId the model is appended. Otherwise the old id is looked up, so a model whose
  // id was changed still lands in its former place.
  if (editedId === undefined) return [...models, model];
  return models.map(old => (old.id === editedId ? model : old));
}
