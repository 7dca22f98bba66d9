/*
 * Passes POST requests on any path of the providers' HTTPS hosts to `answerByModel`.
 */
import { PROVIDER_DEFINITIONS } from '@shared/providers/definitions';
import { parseUrl } from '@shared/url';
import type { Subject, SubjectContext } from '../subject';

/** The model providers at their usual addresses. */
export function models({ answerByModel }: SubjectContext): Subject {
  const addresses = PROVIDER_DEFINITIONS.flatMap(({ defaultBaseUrl, switchableBaseUrls, codingPlanUrls }) => [
    defaultBaseUrl,
    ...Object.values(switchableBaseUrls ?? {}),
    ...Object.values(codingPlanUrls ?? {}),
  ]);
  // An address without a parsed URL fails this test as well, which is why `url!` holds below. The
  // set then drops repeated hosts.
  const urls = addresses.map(address => parseUrl(address ?? '')).filter(url => url?.protocol === 'https:');
  return {
    hosts: [...new Set(urls.map(url => url!.hostname))],
    register: app => void app.post('*', answerByModel),
    control: undefined,
  };
}
