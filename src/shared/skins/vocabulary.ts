/*
 * Collects the fixed words for skins: slots, states, formats, tool actions, error codes and the
 * ids of the built-in kit. Most are an object for use at run time with a type of the same name
 * derived from it, so that a new value is added in one place. `presentation.ts` checks its input
 * against some of them.
 */
import { SKIN_KIT_ICON_URL } from '../serviceAddresses';
import type { ValueOf } from '../valueOf';

export const SkinWorkflowKind = { SkinPack: 'skin_pack' } as const;
export type SkinWorkflowKind = ValueOf<typeof SkinWorkflowKind>;

/**
 * The values contain a dot and differ from the keys, so compare with the constants and not with
 * the key names.
 */
export const SkinAssetSlot = { WorkspaceBackdrop: 'workspace.backdrop', HomeEmblem: 'home.emblem' } as const;
export type SkinAssetSlot = ValueOf<typeof SkinAssetSlot>;

/** Assets have to be registered in this order. */
export const SKIN_ASSET_SLOTS: readonly SkinAssetSlot[] = [SkinAssetSlot.WorkspaceBackdrop, SkinAssetSlot.HomeEmblem];

export const SkinRecordStatus = { Draft: 'draft', Ready: 'ready' } as const;
export type SkinRecordStatus = ValueOf<typeof SkinRecordStatus>;

/**
 * `parseSkinPresentation` compares with this one mode directly. A second entry here would still be
 * refused there.
 */
export const SkinPresentationMode = { ImmersiveShell: 'immersive_shell' } as const;
export type SkinPresentationMode = ValueOf<typeof SkinPresentationMode>;

/**
 * `inferSkinPreferredAppearance` picks one of these from the canvas colour.
 */
export const SkinPreferredAppearance = { Light: 'light', Dark: 'dark' } as const;
export type SkinPreferredAppearance = ValueOf<typeof SkinPreferredAppearance>;

/**
 * `parseEffects` accepts whatever is listed here, so a new density becomes valid input at once.
 */
export const SkinParticleDensity = { None: 'none', Sparse: 'sparse' } as const;
export type SkinParticleDensity = ValueOf<typeof SkinParticleDensity>;

/**
 * Formats, extensions and MIME types use the same keys, so that one key leads to all three. A new
 * format needs an entry in each.
 */
export const SkinAssetFormat = { Png: 'png', Jpeg: 'jpeg', Webp: 'webp' } as const;
export type SkinAssetFormat = ValueOf<typeof SkinAssetFormat>;

/**
 * Differs from the format for JPEG: the format is "jpeg", the extension "jpg". One can't stand in
 * for the other.
 */
export const SkinAssetExtension = { Png: 'png', Jpeg: 'jpg', Webp: 'webp' } as const;
export type SkinAssetExtension = ValueOf<typeof SkinAssetExtension>;

export const SkinAssetMimeType = { Png: 'image/png', Jpeg: 'image/jpeg', Webp: 'image/webp' } as const;
export type SkinAssetMimeType = ValueOf<typeof SkinAssetMimeType>;

/** Addresses of assets start with crubel-skin://asset/ */
export const SkinProtocol = { Scheme: 'crubel-skin', Host: 'asset' } as const;

export const SkinToolName = { Manage: 'crubelai_skin_manage' } as const;

/**
 * These texts are the values of an action, in snake case unlike the keys. Renaming a key is
 * harmless to callers outside the program, changing a value isn't.
 */
export const SkinToolAction = {
  CreateDraft: 'create_draft',
  RegisterAsset: 'register_asset',
  Status: 'status',
  Apply: 'apply',
  Deactivate: 'deactivate',
} as const;
export type SkinToolAction = ValueOf<typeof SkinToolAction>;

export const SKIN_REGISTRY_VERSION = 1;

/**
 * Codes are stable texts to compare with, independent of the wording of a message.
 */
export const SkinStoreErrorCode = {
  InvalidRegistry: 'invalid_registry',
  InvalidDraft: 'invalid_draft',
  InvalidSkinId: 'invalid_skin_id',
  InvalidSlot: 'invalid_slot',
  InvalidSource: 'invalid_source',
  UnsupportedSourceScheme: 'unsupported_source_scheme',
  SourceNotFound: 'source_not_found',
  SourceNotRegularFile: 'source_not_regular_file',
  AssetTooLarge: 'asset_too_large',
  UnsupportedAssetFormat: 'unsupported_asset_format',
  InvalidAssetDimensions: 'invalid_asset_dimensions',
  SkinNotFound: 'skin_not_found',
  SkinIncomplete: 'skin_incomplete',
  SlotOutOfOrder: 'slot_out_of_order',
  SlotAlreadyRegistered: 'slot_already_registered',
  ActiveSkinImmutable: 'active_skin_immutable',
  InvalidThemeId: 'invalid_theme_id',
  UnsafeAssetPath: 'unsafe_asset_path',
} as const;
export type SkinStoreErrorCode = ValueOf<typeof SkinStoreErrorCode>;

/**
 * The same id is written out in the path of `SKIN_KIT_ICON_URL`, which doesn't follow a change
 * made here.
 */
export const SkinPackKitId = { BuiltIn: 'ai-skin-designer' } as const;
export const SkinPackSkillId = { BuiltIn: 'skin-creator' } as const;
export const SkinPackKitBundle = { BuiltIn: `builtin://${SkinPackKitId.BuiltIn}` } as const;
export const SkinPackKitMetadata = {
  Version: '0.3.0',
  IconUrl: SKIN_KIT_ICON_URL,
  WorkflowKind: SkinWorkflowKind.SkinPack,
} as const;
