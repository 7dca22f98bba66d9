/**
 * Addresses of the maker's services. These hosts don't exist, so that no key is sent to a stranger by accident. A
 * release replaces them.
 */
export const KELVRA_CODING_BASE_URL = 'https://coding.kelvra.invalid/v1';
export const YAVI_QR_BASE_URL = 'https://qr.yavi.invalid';
export const SKIN_KIT_ICON_URL = 'https://content.kelvra.invalid/kits/ai-skin-designer/icon.png';
export const CHAT_SERVICE_BASE_URL = 'https://chat.kelvra.invalid';
export const PRIVACY_POLICY_URL = 'https://www.kelvra.invalid/vorlo-code/privacy';
export const VORLO_CODE_SITE_URL = 'https://www.kelvra.invalid';
/** What agents need to use desktop applications. Only files with these digests are used. */
export const COMPUTER_USE_RUNTIME_URL = 'https://download.kelvra.invalid/computer-use/runtime-win-x64-1.0.7.zip';
export const COMPUTER_USE_RUNTIME_SHA256 = '0'.repeat(64);
export const COMPUTER_USE_KIT_BUNDLE_URL = 'https://download.kelvra.invalid/computer-use/kit-1.0.7.zip';
export const COMPUTER_USE_KIT_BUNDLE_SHA256 = '0'.repeat(64);
export const COMPUTER_USE_KIT_BUNDLE_SIZE_BYTES = 0;
export const COMPUTER_USE_KIT_ICON_URL = 'https://content.kelvra.invalid/kits/computer-use/icon.png';
/** Company data for agents, from an outside service. */
export const QICHACHA_URL = 'https://agent.qichacha.invalid';
/** Where the browser tab searches for what is no address. */
export const WEB_SEARCH_BASE_URL = 'https://www.bing.com';
/** The public registry of skills and plug-ins. */
export const CLAWHUB_URL = 'https://clawhub.invalid';
