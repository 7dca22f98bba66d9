/**
 * Addresses of the maker's services. These hosts never resolve, so that no key reaches a stranger; a release puts its
 * own in their place.
 */
export const KELVRA_CODING_BASE_URL = 'https://coding.kelvra.invalid/v1';
export const YAVI_QR_BASE_URL = 'https://qr.yavi.invalid';
export const SKIN_KIT_ICON_URL = 'https://content.kelvra.invalid/kits/ai-skin-designer/icon.png';
export const CHAT_SERVICE_BASE_URL = 'https://chat.kelvra.invalid';
export const PRIVACY_POLICY_URL = 'https://www.kelvra.invalid/vorlo-code/privacy';
