/** Has the browser ask before the user closes this window: the program then only puts it away. */
export default function stayOpen() {
  addEventListener('beforeunload', event => event.preventDefault())
}
