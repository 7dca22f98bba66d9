export interface Header {
  name: string;
  value: string;
}

const FRAME_OPTIONS = /^x-frame-options$/i;
const POLICY = /^content-security-policy$/i;

/** Downloads are not shown, so embedding rules don't apply to them. */
export function isDownload(headers: Header[]): boolean {
  return headers.some(({ name, value }) => /^content-disposition$/i.test(name) && /^\s*attachment\b/i.test(value));
}

/** Returns the headers without those that forbid embedding, or undefined if there are none. */
export function allowFraming(headers: Header[]): Header[] | undefined {
  return changeRules(
    headers,
    () => undefined,
    policy => policy.replace(/(^|[;,])\s*frame-ancestors\b[^;,]*;?/gi, '$1').trim(),
  );
}

/**
 * Returns the headers for a frame within an embedded page, or undefined if they can stay. The page forbids or allows it
 * as in a browser, where our window would not be around them.
 */
export function allowWindow(headers: Header[], origin: string): Header[] | undefined {
  return changeRules(
    headers,
    option => {
      if (!/^\s*sameorigin\s*$/i.test(option)) return { name: 'X-Frame-Options', value: option };
      return { name: 'Content-Security-Policy', value: `frame-ancestors 'self' ${origin}` };
    },
    policy =>
      policy.replace(/(frame-ancestors)\b([^;,]*)/gi, (rule, name, allowed) =>
        /^\s*('none'\s*)?$/i.test(allowed) ? rule : `${name}${allowed.trimEnd()} ${origin}`,
      ),
  );
}

function changeRules(
  headers: Header[],
  changeOption: (value: string) => Header | undefined,
  changePolicy: (value: string) => string,
): Header[] | undefined {
  const changed = headers.flatMap(header => {
    if (FRAME_OPTIONS.test(header.name)) return changeOption(header.value) ?? [];
    if (!POLICY.test(header.name) || !/frame-ancestors/i.test(header.value)) return [header];
    const value = changePolicy(header.value);
    return value ? [{ name: header.name, value }] : [];
  });
  const isSame =
    changed.length === headers.length && changed.every(({ value }, index) => value === headers[index]!.value);
  return isSame ? undefined : changed;
}
