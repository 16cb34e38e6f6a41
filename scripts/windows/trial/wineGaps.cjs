// What Node.js needs of Windows and Wine 8 doesn't give. Loaded before the tests and the application.
const { Server, Socket } = require('node:net')

// Wine refuses it on a socket that is not connected yet, which would fail every request.
Socket.prototype.setKeepAlive = function () {
  return this
}

// Wine lets several servers share the name of a pipe. Here it is taken at least within the process.
const { listen } = Server.prototype
const taken = new Set()
Server.prototype.listen = function (...values) {
  const [name] = values
  if (typeof name !== 'string' || !name.startsWith('\\\\.\\pipe\\')) return listen.apply(this, values)
  if (taken.has(name)) {
    process.nextTick(() => this.emit('error', Object.assign(new Error('the name is taken'), { code: 'EADDRINUSE' })))
    return this
  }
  taken.add(name)
  this.once('close', () => taken.delete(name))
  return listen.apply(this, values)
}
