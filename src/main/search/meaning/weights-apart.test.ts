import { env, InferenceSession, Tensor } from 'onnxruntime-web/wasm'
import { expect, test } from 'vitest'
import { embeddingModel } from '../../../../stand-ins/model-hub/tiny-model.ts'
import { withoutWeights } from './weights-apart.ts'

env.wasm.numThreads = 1

test('a network whose weights lie elsewhere is small, and gives the same vectors', async () => {
  const network = embeddingModel(3072)['onnx/model_quantized.onnx']!
  const small = withoutWeights(network, 'weights')
  expect(network.length - small.length).toBeGreaterThan(12_000)

  const tokens = new Tensor('int64', BigInt64Array.from([9n, 4n, 7n]), [1, 3])
  const vectors = async (session: InferenceSession) => {
    const output = await session.run({ input_ids: tokens, attention_mask: tokens })
    return output.last_hidden_state!.data
  }
  const apart = { externalData: [{ path: 'weights', data: network }] }
  expect(await vectors(await InferenceSession.create(small, apart))).toEqual(
    await vectors(await InferenceSession.create(network)),
  )
})

test('a damaged network is refused', () => {
  const network = embeddingModel(384)['onnx/model_quantized.onnx']!
  expect(() => withoutWeights(network.subarray(0, -9), 'weights')).toThrow('damaged')
})
