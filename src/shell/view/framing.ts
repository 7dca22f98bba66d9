export interface Header {
  name: string;
  value: string;
}

/** Downloads are not shown, so embedding rules don't apply to them. */
export function isDownload(headers: Header[]): boolean {
  return headers.some(({ name, value }) => /^content-disposition$/i.test(name) && /^\s*attachment\b/i.test(value));
}

/** Returns the headers without those that forbid embedding, or undefined if there are none. */
export function allowFraming(headers: Header[]): Header[] | undefined {
  let forbade = false;
  const allowed = headers.flatMap(({ name, value }) => {
    if (/^x-frame-options$/i.test(name)) {
      forbade = true;
      return [];
    }
    if (!/^content-security-policy$/i.test(name) || !/frame-ancestors/i.test(value)) return [{ name, value }];
    forbade = true;
    const rest = value.replace(/(^|[;,])\s*frame-ancestors\b[^;,]*;?/gi, '$1').trim();
    return rest ? [{ name, value: rest }] : [];
  });
  return forbade ? allowed : undefined;
}
