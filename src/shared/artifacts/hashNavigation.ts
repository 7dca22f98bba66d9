/**
 * Lets links to a heading work inside a page that has no address. The script is written into such pages, and the
 * window's content security policy allows this script only.
 */
export const HASH_NAVIGATION_SCRIPT = `addEventListener('click', event => {
  const link = event.target.closest && event.target.closest('a[href^="#"]');
  if (!link) return;
  event.preventDefault();
  let name = link.getAttribute('href').slice(1);
  try { name = decodeURIComponent(name); } catch {}
  const place = document.getElementById(name) || document.getElementsByName(name)[0];
  if (place) place.scrollIntoView();
  else if (!name || name === 'top') scrollTo(0, 0);
}, true);`;
