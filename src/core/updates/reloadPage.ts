/** Loads the page afresh. The new query keeps the browser from taking a copy that it has. */
export function reloadPage(query: "_vc" | "_recover", fragment = location.hash) {
  const address = new URL(location.href);
  address.searchParams.set(query, String(Date.now()));
  address.hash = fragment;
  location.replace(address);
}
